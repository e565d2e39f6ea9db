/*
 * Pairs the texts of tabs with their names in two passes. `Add` takes the tokens in page order and
 * records tabs and panels, each with the number of its row, while `EndPanels` restores the number
 * of the outer row when a panel ends. `NamePanels` must come after the last token, because it
 * compares how many tabs and panels a row has.
 */
#include "filters/html/reading/tab_panel_name_finder.h"

#include <algorithm>

#include "filters/html/syntax/character_classes.h"

namespace html {

// Most pages mark tabs with ARIA roles. MkDocs uses only classes.
void TabPanelNameFinder::Add(const Token& token, size_t number) {
  if (token.kind == Token::kText && !openTab_.empty()) tabs_.back().name += token.text;
  // Blank text between a tab and its panel doesn't separate them, but any other text does.
  if (token.kind == Token::kText && openTab_.empty() && !Trim(token.text).empty()) tabAbove_ = 0;
  if (token.kind != Token::kStartTag && token.kind != Token::kEndTag) return;
  if (IsHeading(token.element)) isInHeading_ = token.IsStart();
  if (!openTab_.empty()) {
    tabs_.back().isHeading |= isInHeading_;
    if (!common::EqualIgnoringAsciiCase(token.name, openTab_)) return;
    depth_ += token.IsStart() ? 1 : -1;
    if (depth_ > 0) return;
    tabs_.back().last = number;
    tabAbove_ = tabs_.size();
    openTab_.clear();
    // `EndPanels` has counted the start tag of this tab, so it needs the end tag too, or an
    // enclosing panel of the same element would end too late.
    return EndPanels(token);
  }
  // Must precede the code that adds a panel, whose initial depth of 1 already includes its own
  // start tag.
  EndPanels(token);
  if (!token.IsStart()) return;
  const auto read = [&](const char* name) { return token.SearchForAttr(name).value_or(""); };
  const std::string role = read("role"), names = read("class");
  const bool isLabel = hasLabels_ && common::EqualIgnoringAsciiCase(token.name, "label");
  if (HasWord(role, "tablist") || HasWord(names, "tabbed-labels")) {
    group_ = ++groupCount_;
    hasLabels_ = HasWord(names, "tabbed-labels");
  } else if (HasWord(role, "tab") || isLabel) {
    tabs_.push_back({group_, number, 0, read("id"), read("aria-controls"), isInHeading_});
    openTab_ = token.name;
    depth_ = 1;
  } else if (HasWord(role, "tabpanel") || HasWord(names, "tabbed-block")) {
    panels_.push_back({group_, number, read("id"), read("aria-labelledby"), tabAbove_});
    openPanels_.push_back({group_, std::string(token.name)});
    // Labels within the text, such as those of a form, are not tabs.
    hasLabels_ = false;
  }
}

// The text of a tab can contain another row of tabs. After this text, the outer row continues.
void TabPanelNameFinder::EndPanels(const Token& tag) {
  // One end tag can count for several panels. If a DIV panel is directly within another, its start
  // tag raises the outer depth to 2. Its end tag removes the inner panel and lowers the outer
  // depth to 1.
  while (!openPanels_.empty() && common::EqualIgnoringAsciiCase(tag.name, openPanels_.back().element)) {
    openPanels_.back().depth += tag.IsStart() ? 1 : -1;
    if (openPanels_.back().depth > 0) return;
    group_ = openPanels_.back().group;
    openPanels_.pop_back();
  }
}

std::unordered_map<size_t, std::string> TabPanelNameFinder::NamePanels(
    std::vector<MainContentDetector::Part>* parts) const {
  std::unordered_map<std::string, const Tab*> byId, byPanel;
  std::unordered_map<size_t, std::vector<const Tab*>> tabsOfGroup;
  std::unordered_map<size_t, size_t> panelCounts, used;
  for (const Tab& tab : tabs_) {
    byId.emplace(tab.id, &tab), byPanel.emplace(tab.panel, &tab);
    tabsOfGroup[tab.group].push_back(&tab);
  }
  for (const Panel& panel : panels_) ++panelCounts[panel.group];

  std::unordered_map<size_t, std::string> names;
  const auto find = [](const auto& tabs, const std::string& id) {
    const auto found = id.empty() ? tabs.end() : tabs.find(id);
    return found == tabs.end() ? nullptr : found->second;
  };
  for (const Panel& panel : panels_) {
    // Panels that are skipped below also count, so that later ones keep their position.
    const size_t index = used[panel.group]++;
    const Tab* tab = find(byId, panel.tab);
    if (!tab) tab = find(byPanel, panel.id);
    // Without IDs, the order of the tabs determines which text belongs to which name.
    const std::vector<const Tab*>& row = tabsOfGroup[panel.group];
    if (!tab && row.size() == panelCounts[panel.group]) tab = row[index];
    // `last` is still 0 if the tab was never closed, so there is no range to hide.
    if (!tab || tab->last == 0 || Trim(tab->name).empty()) continue;
    // The headings of a list that expands remain headings.
    if (tab->isHeading && panel.tabAbove && tab == &tabs_[panel.tabAbove - 1]) continue;
    // The buttons of a slide show have only numbers, which a browser shows as dots.
    if (Trim(tab->name) == std::to_string(tab - tabsOfGroup[tab->group].front() + 1)) continue;
    names[panel.start] = Trim(tab->name);
    std::fill(parts->begin() + tab->first, parts->begin() + tab->last + 1, MainContentDetector::kHidden);
  }
  return names;
}

}  // namespace html
