// The host and the ports in it, as `-g` and reports begin.
#pragma once

void ShowHostInfo();                      // text, or a whole XML document
void XML_EmitSysGenInfo(bool withFrame);  // the element; with the frame a whole document
