// Finds the names of tabs, such as "Linux" and "Windows" above the commands for each system. A browser shows
// the names in a row, and the text of one tab at a time. The import writes the texts of all tabs one after
// the other, so each of them needs its name.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "filters/html/reading/main_content_detector.h"
#include "filters/html/syntax/tokenizer.h"

namespace html {

class TabPanelNameFinder {
 public:
  // Adds the next token of the page. `number` is its index among all tokens.
  void Add(const Token& token, size_t number);
  // Returns the name of each tab. The key is the index of the start tag of its text. The names that are
  // returned are hidden at their original position.
  std::unordered_map<size_t, std::string> NamePanels(std::vector<MainContentDetector::Part>* parts) const;

 private:
  struct Tab {
    size_t group, first, last = 0;  // `first` and `last` are the indexes of the start tag and the end tag
    std::string id, panel;          // `panel` is the ID of the element with the text
    bool isHeading = false;         // whether the element contains a heading or is part of one
    std::string name = {};
  };
  struct Panel {
    size_t group, start;
    std::string id, tab;  // `tab` is the ID of the element with the name
    size_t tabAbove;      // number of the tab directly above the text, counted from 1; 0 if there is none
  };
  struct OpenPanel {
    size_t group;
    std::string element;
    size_t depth = 1;  // number of open elements with this name since the start of the text
  };

  void EndPanels(const Token& tag);

  std::vector<Tab> tabs_;
  std::vector<Panel> panels_;
  std::vector<OpenPanel> openPanels_;
  size_t groupCount_ = 0;  // number of rows of tabs so far
  size_t group_ = 0;       // the row to which the next text belongs
  size_t tabAbove_ = 0;    // see `Panel`
  bool isInHeading_ = false;
  bool hasLabels_ = false;  // whether the LABEL elements after the last row's start tag are tabs
  std::string openTab_;     // name of the open tab's element; empty if no tab is open
  size_t depth_ = 0;        // number of open elements with this name since the start of the tab
};

}  // namespace html
