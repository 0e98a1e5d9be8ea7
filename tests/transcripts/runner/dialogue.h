// Transcripts of the menus.
#pragma once
#include <set>
#include <string>

// The lines of "2 | Left blade | | 0", of which the third is Enter alone.
std::string typed_lines(const std::string& text);

// A dialogue is mostly the same screens over again. This leaves out the banners and prompts, and of a screen
// that the transcript has had before keeps the title.
class Screens {
  public:
    std::string shortened(const std::string& output);

  private:
    std::set<std::string> seen_;
};
