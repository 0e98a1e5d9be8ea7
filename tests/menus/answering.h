// A fixture for single pages, which read their answers from a file.
#pragma once
#include <cstdio>
#include <fstream>

#include "tests/support/ports.h"

class Answering : public WithPorts {
  protected:
    // A line for each word, and Enter alone for a dot.
    static std::string lines_of(std::string words) {
        std::ranges::replace(words, ' ', '\n');
        std::erase(words, '.');
        return words + '\n';
    }
    auto answering(const std::string& words, const auto& page) {
        const std::string path = machine.directory + "/typed";
        std::ofstream(path) << lines_of(words);
        EXPECT_TRUE(std::freopen(path.c_str(), "r", stdin));
        testing::internal::CaptureStdout();
        const auto result = page();
        screens = testing::internal::GetCapturedStdout();
        return result;
    }
    testing::AssertionResult shown(const char* text) const {
        return screens.find(text) != screens.npos ? testing::AssertionSuccess()
                                                  : testing::AssertionFailure() << screens;
    }

    std::string screens;
};
