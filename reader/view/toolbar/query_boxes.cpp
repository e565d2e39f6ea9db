#include "reader/view/toolbar/query_boxes.h"

#include <algorithm>
#include <cctype>

#include "platform/desk/dialog.h"
#include "platform/desk/window.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/resources/view.enu.h"
#include "uikit/base/locale_resources.h"

namespace reader {
namespace {

using namespace desk;
using uikit::FastString;

// A query box on a toolbar. Every toolbar can have one. It shows `query`, the current query of `view`, until
// the user types something else.
struct Box {
  ZWND window;
  ZWND view = nullptr;
  Query query;
};
std::vector<Box>& Boxes() {
  static auto* boxes = new std::vector<Box>;
  std::erase_if(*boxes, [](const Box& box) { return !Wnd_Exists(box.window); });
  return *boxes;
}

RecentQueries& Recent() {
  static auto* queries = new RecentQueries;
  return *queries;
}

// Returns false if the text contains syntax of the query language: brackets, or a distance after a phrase, as
// in "old oak"#3. Other text is treated as a natural-language question.
bool IsPlainWords(std::string_view text) {
  constexpr std::string_view kQuotes = "\"\x93\x94";
  for (size_t at = 2; (at = text.find_first_of("#/@", at)) < text.size() - 1; ++at)
    if (kQuotes.find(text[at - 1]) != kQuotes.npos && text[at - 2] != ' ' &&
        std::isalnum(static_cast<uint8_t>(text[at + 1])))
      return false;
  return text.find('[') == text.npos;
}

// Moves the focus to a visible query box. If the focus was elsewhere, also selects the text in the box.
// Returns null if there is no visible query box or if it is disabled.
ZWND FocusVisibleBox() {
  const auto found = std::ranges::find_if(Boxes(), Wnd_IsVisible, &Box::window);
  if (found == Boxes().end() || !Wnd_IsEnabled(found->window)) return nullptr;
  const ZWND box = found->window;
  if (!Wnd_IsWithin(Wnd_GetFocus(), box)) {
    Wnd_Activate(box);
    Wnd_SetFocus(box);
    Dlg_SelectText(box, kSelf);
  }
  return box;
}

}  // namespace

std::string GetDisplayQuery(const std::string& query) {
  // The help viewer runs a query of this form when another program opens a help topic. The query contains a
  // number that means nothing to the user, so it isn't displayed.
  if (g_bBrixaHelp && (query.starts_with("[Group ") || query.starts_with("[Gruppe "))) return {};
  const char* rest = nullptr;
  Query_StripQuerySyntaxA(query.c_str(), nullptr, 0, &rest);
  return rest ? rest : query;
}

void QueryTool_Initialize(const uikit::Key* key) {
  Recent() = {};
  if (key) Recent().Read(*key);
}

void QueryTool_Terminate(const uikit::Key* key) {
  if (key) Recent().Write(*key);
  Recent() = {};
}

void QueryTool_AddBox(ZWND box) {
  Boxes().push_back({box});
  QueryTool_UpdateQueryToolEntries();
}

void QueryTool_Append(const Query& query) {
  Recent().Append(query);
  QueryTool_UpdateQueryToolEntries();
}

void QueryTool_UpdateQueryToolEntries() {
  for (const auto& [box, view, shown] : Boxes()) {
    const std::string typed = Dlg_IsTextModified(box, kSelf) ? Dlg_Text(box, kSelf) : "";
    List_Clear(box, kSelf);
    for (const Query& query : Recent().List()) List_Add(box, kSelf, GetDisplayQuery(query.text));
    List_Select(box, kSelf, typed.empty() && !Recent().List().empty() ? 0 : kNoItem);
    if (!typed.empty()) Dlg_ReplaceSelection(box, kSelf, typed);
  }
}

void QueryTool_SetFont(const std::optional<Font>& font) {
  // Use the infobase's font, but keep the size, because the height of the toolbar must not change.
  const Font usual = Frame_GetToolbarFont();
  for (const Box& box : Boxes()) Wnd_SetFont(box.window, font ? font->WithSize(usual.Size()) : usual);
}

std::string QueryTool_GetEntryKindLabel(int entryIndex) {
  if (entryIndex < 0 || entryIndex >= std::ssize(Recent().List())) return {};
  const Query& query = Recent().List()[entryIndex];
  const bool isAdvanced = !(query.type & kNaturalQuery) && IsPlainWords(GetDisplayQuery(query.text));
  return isAdvanced ? FastString(msg::kAdvancedQuery) : "";
}

Query QueryTool_GetQuery(ZWND box, uint32_t infobaseVersion) {
  const int chosen = Dlg_IsTextModified(box, kSelf) ? kNoItem : List_SelectedIndex(box, kSelf);
  Query query{Dlg_Text(box, kSelf), kQueryCheckedBranches};
  if (chosen != kNoItem && chosen < std::ssize(Recent().List())) {
    query = Recent().List()[chosen];
  } else if (IsPlainWords(query.text)) {
    query.type = query.type | kNaturalQuery;
  }
  if (infobaseVersion < kCurrentQuerySyntax)
    query.type = MakeQueryType(false, query.type & kQueryCheckedBranches);
  return query;
}

bool QueryTool_SelectQuery() {
  return FocusVisibleBox() != nullptr;
}

bool QueryTool_TypeText(std::string_view text) {
  const ZWND box = FocusVisibleBox();
  if (box) Dlg_ReplaceSelection(box, kSelf, text);
  return box != nullptr;
}

bool QueryTool_DeleteLastCharacter() {
  const ZWND box = FocusVisibleBox();
  if (!box) return false;
  const auto length = static_cast<int>(Dlg_Text(box, kSelf).size());
  Dlg_SelectText(box, kSelf, std::max(length - 1, 0));
  Dlg_ReplaceSelection(box, kSelf, {});
  return true;
}

void QueryTool_ReplaceTypedText(ZWND view) {
  const Query query = TavView_GetLastQuery(view).value_or(Query{});
  for (const Box& box : Boxes()) {
    Dlg_SetText(box.window, kSelf, {});
    QueryTool_ShowQuery(box.window, view, query);
  }
}

void QueryTool_ShowQuery(ZWND box, ZWND view, const Query& query) {
  if (const auto shown = std::ranges::find(Boxes(), box, &Box::window); shown != Boxes().end()) {
    const bool isTheSame = shown->view == view && shown->query == query;
    *shown = {box, view, query};
    if (isTheSame && Dlg_IsTextModified(box, kSelf)) return;
  }
  const std::optional<size_t> known = Recent().Find(query);
  const std::string text = GetDisplayQuery(known ? Recent().List()[*known].text : query.text);
  const int entry = known ? static_cast<int>(*known) : kNoItem;
  if (Dlg_Text(box, kSelf) == text && List_SelectedIndex(box, kSelf) == entry) return;
  List_Select(box, kSelf, entry);
  Dlg_SetText(box, kSelf, text);
}

}  // namespace reader
