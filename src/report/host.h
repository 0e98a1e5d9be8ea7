// The host and the ports in it, as `-g` and reports begin.
#pragma once

void ShowHostInfo();        // text, or a whole XML document
void XML_EmitSysGenInfo();  // the same as an element
