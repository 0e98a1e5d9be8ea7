// The topology as the user sees it.
#pragma once
#include "fc/fabric/topology/picture.h"

int ShowHostTopology();  // -tp

// A document in the second schema leaves that schema chosen.
enum class TopologyForm { kText = 0, kXml = 1, kXml2 = 2 };
void PrintInterConnectElementList(const ElementList& elements, TopologyForm form);

// Elements of unknown type show nothing.
void PrintElement(const InterConnectElement& element);
void XML_PrintElement(const InterConnectElement& element);

// A short listing of the switches, hubs and bridges that the host program does not know yet.
void GetConnectedSwitch(const ElementList& elements);
