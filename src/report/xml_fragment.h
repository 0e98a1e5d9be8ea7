// Documents and elements that the command line did not ask for.
#pragma once
#include <utility>

#include "core/runtime/command.h"

// While it lives, the output is XML. A schema that is chosen meanwhile goes with it.
class XmlOutput {
  public:
    XmlOutput() = default;
    ~XmlOutput() {
        command.bXmlOutPut = was_xml_;
        command.bXmlOutPut2 = was_second_;
    }
    XmlOutput(const XmlOutput&) = delete;
    XmlOutput& operator=(const XmlOutput&) = delete;

  private:
    const bool was_xml_ = std::exchange(command.bXmlOutPut, true), was_second_ = command.bXmlOutPut2;
};

// Elements for a document that a host program frames itself. While it lives, a section that fails leaves its
// status block in place, and begins no document of its own.
class XmlFragment {
  public:
    XmlFragment();
    ~XmlFragment();
    XmlFragment(const XmlFragment&) = delete;
    XmlFragment& operator=(const XmlFragment&) = delete;
};
