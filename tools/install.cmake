# cmake --install: the libraries, the program and the headers go below the installation directory. Nothing of sim/ does:
# the outside libraries are the host's own.
install(TARGETS hbacli iscsimgr nicmgr LIBRARY DESTINATION lib)
install(TARGETS tsxadm RUNTIME DESTINATION bin)
install(DIRECTORY ${CMAKE_SOURCE_DIR}/include/ DESTINATION include)

install(CODE "execute_process(COMMAND_ERROR_IS_FATAL ANY
                              COMMAND \"${CMAKE_SOURCE_DIR}/tools/lay_settings.sh\" \"${CMAKE_BINARY_DIR}/shipped\"
                                      \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}\" \"\$ENV{DESTDIR}/etc\")")
