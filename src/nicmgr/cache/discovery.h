// The steps of a refresh. Each logs what fails and goes on: no function hides the others.
#pragma once
#include "nicmgr/backend/port_cache.h"

// A record for each function that the network driver has.
CNA_STATUS buildCacheFrCNAPortList(CacheDraft& cache);
// A record for each Kallor port; the FCoE functions of later adapters add to the records that stand. The
// result is that of the FC library's last instance.
CNA_STATUS buildCacheFcoeCNAPortList(CacheDraft& cache);
// Gives the numbered records their interfaces; one of the maker's that has no record gets its own.
CNA_STATUS buildCacheNicCNAPortList(CacheDraft& cache);
// Fills in what the getters answer, and drops the ports without a network driver.
void addAdditionalData(CacheDraft& cache);

IpData ip_data_of(const CacheCNAPort& record);
