// The scan of the fabric, as far as the device model starts it. The scan itself stands in fc/fabric.
#pragma once

extern int (*fabric_scanner)();  // set when the library is loaded

// Scans when the scanning option is on. 0, or 1 when the HBA API library has no adapter.
int OSSUpdateCoreDevices();
