// Elements for a document that a host program frames itself.
#pragma once

// While it lives, a section that fails leaves its status block in place, and begins no document of its own.
class XmlFragment {
  public:
    XmlFragment();
    ~XmlFragment();
    XmlFragment(const XmlFragment&) = delete;
    XmlFragment& operator=(const XmlFragment&) = delete;
};
