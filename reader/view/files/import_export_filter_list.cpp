/*
 * Lists the filters that the framework offers for a file dialog, and picks one that fits a given
 * file. ListTools opens a tool session and fills two parallel lists, so the same index gives a
 * filter's key and its file type. The session is handed out with the lists, because DetectFilter
 * narrows down the keys in that same session.
 */
#include "reader/view/files/import_export_filter_list.h"

#include <algorithm>

#include "platform/desk/desktop.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/files/strings.enu.h"
#include "uikit/base/locale_resources.h"

namespace reader {
namespace {

// Returns the next string from a list of strings that end with zero bytes, and advances the pointer.
std::string Take(const char** texts) {
  // Copying stops at the zero byte, so a text of 4 characters moves the pointer by 5, to the start
  // of the next one.
  std::string text = *texts;
  *texts += text.size() + 1;
  return text;
}

bool Fill(const char* type, ImportExportFilterList* tools) {
  tagTOOLSESSION* session = nullptr;
  if (TavFlt_BeginToolSession(g_pSession, nullptr, Brevio_GetLocale(), &session) != 0) return false;
  tools->session.reset(session);
  TavFlt_AutoRegisterToolsA(nullptr, nullptr, nullptr);

  char** keys = nullptr;
  char* filterText = nullptr;
  uint32_t count = 0;
  const uint32_t selector =
      FLTLIST_SORTED | (std::string_view(type) == FLTTYPE_FROM ? FLTLIST_AUTO_DETECT : 0u);
  if (TavFlt_CreateToolListA(session, type, "URL", selector, &keys, nullptr, &filterText, &count) != 0)
    return false;
  tools->keys.assign(keys, keys + count);
  // Each filter takes two strings in a row. The braces guarantee that they are read from left to
  // right, which plain function arguments wouldn't.
  for (const char* texts = filterText; tools->types.size() < count;)
    tools->types.push_back({Take(&texts), Take(&texts)});
  TavFlt_DestroyToolListA(keys, nullptr, filterText);
  return true;
}

}  // namespace

std::optional<ImportExportFilterList> ListTools(const char* toolType, std::string* error) {
  const desk::WaitCursor waiting;
  ImportExportFilterList tools;
  const bool isListed = Fill(toolType, &tools);
  // A list with nothing but the empty key for automatic detection counts as having no filters, and
  // so does an empty list.
  if (isListed && !std::ranges::all_of(tools.keys, &std::string::empty)) return tools;
  *error = isListed ? uikit::FastString(msg::kNoFilterInstalled) : TavFlt_GetErrorA();
  return std::nullopt;
}

std::optional<std::string> DetectFilter(const ImportExportFilterList& tools, const std::string& path) {
  // The detection gets writable pointers into these strings, so it needs a copy, which must not
  // change once the pointers are taken.
  std::vector<std::string> keys = tools.keys;
  std::erase(keys, "");
  std::vector<char*> candidates;
  for (std::string& key : keys) candidates.push_back(key.data());
  candidates.push_back(nullptr);
  if (TavFlt_AutoDetectByEliminationA(tools.session.get(), path.c_str(), candidates.data()) != 0 ||
      !candidates.front())
    return std::nullopt;
  candidates.erase(std::ranges::find(candidates, nullptr), candidates.end());
  // Prefer a main filter such as "Text" to its variants such as "Text::OEM", which are meant for special
  // cases.
  const auto main = std::ranges::find_if(
      candidates, [](std::string_view key) { return key.find("::") == std::string_view::npos; });
  return main == candidates.end() ? candidates.front() : *main;
}

}  // namespace reader
