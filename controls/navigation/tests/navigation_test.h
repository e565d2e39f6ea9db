// The base class of the tests for the table of contents, the hit list and the reference strip.
#pragma once

#include <gmock/gmock.h>

#include "controls/contents.h"
#include "controls/hit_list.h"
#include "controls/reference.h"
#include "controls/rows/test_book.h"
#include "platform/desk/testing/ui_driver.h"

namespace controls {

using namespace desk;
using namespace desk::test;
using testing::ElementsAre;
using Texts = std::vector<std::string>;

class NavigationTest : public DeskTest {
 protected:
  NavigationTest() { EXPECT_EQ(ZrCtrl_Initialize(1033), 0) << ZrCtrl_GetErrorA(); }
  ~NavigationTest() override {
    Wnd_Destroy(window_);
    ZrCtrl_Terminate();
  }

  // The years of the records are in a different order than the text, so that sorting by year changes the
  // order.
  void WriteSampleText() {
    book_.Add(1, "Trees");
    book_.Add(2, "Oaks");
    book_.Add(TestBook::kText, "an old oak and a very young oak", {{book_.year, "1990"}});
    book_.Add(2, "Ashes");
    book_.Add(3, "Rowan");
    book_.Add(TestBook::kText, "no oak", {{book_.year, "1980"}});
    book_.Add(1, "Shrubs");
    book_.Add(TestBook::kText, "scrub oak", {{book_.year, "1985"}});
    book_.Save();
  }

  // Joins the texts that were painted on the same line with "|". Each painted text begins with its position,
  // such as "5,16 Trees".
  static Texts JoinLines(const Texts& painted) {
    Texts lines;
    std::string height;
    for (const std::string& text : painted) {
      const size_t comma = text.find(','), blank = text.find(' ');
      const bool isNew =
          std::exchange(height, text.substr(comma, blank - comma)) != text.substr(comma, blank - comma);
      (isNew ? lines.emplace_back() : lines.back() += '|') += text.substr(blank + 1);
    }
    return lines;
  }
  Texts GetPaintedLines() const { return JoinLines(GetPaintedTexts(window_)); }

  // Returns a point on the first character of a painted text.
  ZPOINT FindPaintedText(const std::string& wanted) const {
    for (const std::string& text : GetPaintedTexts(window_)) {
      if (text.substr(text.find(' ') + 1) == wanted)
        return {std::stoi(text) + 2, std::stoi(text.substr(text.find(',') + 1)) - 4};
    }
    ADD_FAILURE() << wanted << " is not shown";
    return {};
  }

  struct Event {
    uint32_t code;
    uintptr_t first;
    bool operator==(const Event&) const = default;
  };
  static int32_t HandleEvent(void* test, uint32_t code, uintptr_t first, uintptr_t) {
    static_cast<NavigationTest*>(test)->events_.push_back({code, first});
    return 0;
  }
  std::vector<uintptr_t> TakeEvents(uint32_t code) {
    std::vector<uintptr_t> values;
    for (const Event& event : std::exchange(events_, {})) {
      if (event.code == code) values.push_back(event.first);
    }
    return values;
  }

  TestBook book_;
  ZWND window_ = nullptr;
  tagTAVPAGE* page_ = nullptr;
  std::vector<Event> events_;
};

}  // namespace controls
