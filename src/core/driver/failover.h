// The failover (multipath) layer of the FC driver: its settings, the paths to a device, and the tables of
// targets and LUNs, live or as stored for the driver's next start.
//
// Results are status words of the FC library; `instance` is the library's number of the adapter.
#pragma once
#include <memory>
#include <vector>

#include "core/board/device.h"
#include "core/board/failover_tables.h"
#include "hbacli/failover.h"

// The key of a port's tables, and the port id of an entry.
FOHBADATA failover_key(const SDMDevice& port);
base::PortId port_id_of(const FOPORTSUMMARYENTRY& entry);

// The flags that a driver gives to a LUN of which it is told nothing.
u8 default_lun_flags();

// What the port's driver finds when it is loaded; either table may be left out. Nothing stored is a success
// with empty tables. When it cannot be read, standard error tells in which file.
u32 load_failover_tables(const SDMDevice& port, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets);

// Both tables, in one write: there is no half of a save.
u32 store_failover_tables(const SDMDevice& port, const FOLUNDATALIST& luns,
                          const FOPORTSUMMARYLISTBUFFER& targets);

// One request to the failover layer of a port's driver; a failed ioctl gives the system's error number.
u32 CvFailOverDeviceIoControl(u32 handle, u32 code, base::Bytes request, base::MutableBytes response);

// A request begins with the adapter's host number; what names a device has its address behind it. The library
// counts its instances anew when a virtual port is gone; an open handle stays with its port.
int number_now(u32 handle, int instance);
std::vector<u8> request_for(int instance, std::size_t size);
void store_address(std::vector<u8>& request, const DESTINATIONADDRESS& address);

// The driver's live LUN table, read in place: it has a megabyte, and the device model asks for one on every
// port.
class LiveLunTable {
  public:
    struct Entry {
        base::Wwn node, port;
        u8 target_id, device_number;
        base::Bytes flags;  // by LUN number
    };

    ~LiveLunTable();
    u32 read(u32 handle, int instance);
    u16 version() const;
    std::size_t size() const;  // at most 256
    Entry operator[](std::size_t i) const;

  private:
    std::unique_ptr<u8[]> reply_;
    std::size_t luns_ = 0;  // flag bytes of an entry
    base::Bytes view() const;
};
