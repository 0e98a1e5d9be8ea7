// What the displays of a converged adapter have in common.
#pragma once
#include <optional>

#include "core/board/board.h"
#include "port/regions/load.h"
#include "report/xml.h"

// A section stands in a report that has named the port already.
enum class Frame { Whole, Section };

// The port's header and the closing rule, or the document and the port's element.
class ConvergedPage {
  public:
    ConvergedPage(SDMDevice& port, Frame frame);
    ~ConvergedPage();

  private:
    std::optional<XmlDocument> document_;
    std::optional<XmlPort> element_;
};

Obstacle refuse_other_adapter(const SDMDevice& port);
Obstacle refuse_without_link(const SDMDevice& port);  // also a virtual port: the link is its physical port's

u32 port_on_board(const SDMDevice& port);  // from 0
