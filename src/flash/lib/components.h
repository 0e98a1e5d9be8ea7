// Firmware components of image files: each kind has a header or trailer of its own, with a version, a mark
// and mostly a sum. All checks file the version that they find, even that of some bad components.
#pragma once
#include <optional>

#include "flash/lib/regions.h"

namespace flash {

bool check_risc_header(const Component&, u32 supported, MultibootVersions&);
inline bool check_risc_firmware(const Component& component, u16 supported, MultibootVersions& versions) {
    return check_risc_header(component, supported, versions);
}
bool check_edc_firmware(const Component&, u16, MultibootVersions&);
bool check_mpi_firmware(const Component&, u16, MultibootVersions&);
bool check_mpi_configuration(const Component&, u16, MultibootVersions&);
bool check_boot_loader(const Component&, u16, MultibootVersions&);
bool check_crbinit(const Component&, u16, MultibootVersions&);
bool check_pegtune(const Component&, u16, MultibootVersions&);
bool check_nic_firmware(const Component&, u16, MultibootVersions&);
// The same as the engine's updates of Orvell and later chips name them in the log.
bool check_generic_risc_firmware(const Component&, u16 supported, MultibootVersions&);
bool check_generic_boot_loader(const Component&, u16, MultibootVersions&);
bool check_generic_crbinit(const Component&, u16, MultibootVersions&);
bool check_generic_pegtune(const Component&, u16, MultibootVersions&);
bool check_generic_nic_firmware(const Component&, u16, MultibootVersions&);
inline bool accept(const Component&, u16, MultibootVersions&) { return true; }

// Attributes of RISC firmware, the extended ones in the upper half; nothing when it is for another engine.
// Throws base::OutOfView without a whole header.
std::optional<u64> GetFirmwareAttribute(base::Bytes firmware, u32 supported);

// Fields of the versions record, by the offset of the first of a group. A group holds major, minor and, where
// there is one, subminor version.
template <std::size_t N>
void file_version(MultibootVersions& versions, std::size_t field, const u8 (&version)[N]) {
    std::memcpy(reinterpret_cast<u8*>(&versions) + field, version, N);
}
#define NEW_VERSION(component) offsetof(MultibootVersions, New##component##VersionMajor)

}  // namespace flash
