/*
 * Asks the filter library for the filters of one type and returns them with the session they came
 * from. Fill makes the library calls and copies the results, and ListTools turns a failure or an
 * empty list into an error text.
 */
#include "reader/view/files/tool_list.h"

#include "platform/desk/desktop.h"
#include "reader/shell/frame.h"
#include "uikit/base/locale_resources.h"

namespace reader {
namespace {

// Takes a text and its closing zero.
std::string Take(const char** texts) {
  std::string text = *texts;
  *texts += text.size() + 1;
  return text;
}

bool Fill(const char* type, ToolList* tools) {
  tagTOOLSESSION* session = nullptr;
  if (TavFlt_BeginToolSession(g_pSession, nullptr, Brevio_GetLocale(), &session) != 0) return false;
  tools->session.reset(session);
  TavFlt_AutoRegisterToolsA(nullptr, nullptr, nullptr);

  char** keys = nullptr;
  char* filterText = nullptr;
  uint32_t count = 0;
  if (TavFlt_CreateToolListA(session, type, "URL", FLTLIST_SORTED, &keys, nullptr, &filterText, &count) != 0)
    return false;
  tools->keys.assign(keys, keys + count);
  // The texts lie one after another, two for each key, each with its closing zero. The braces
  // guarantee that the first Take runs before the second.
  for (const char* texts = filterText; tools->types.size() < count;)
    tools->types.push_back({Take(&texts), Take(&texts)});
  TavFlt_DestroyToolListA(keys, nullptr, filterText);
  return true;
}

}  // namespace

std::optional<ToolList> ListTools(const char* type, std::string* error) {
  const desk::WaitCursor waiting;
  ToolList tools;
  const bool isListed = Fill(type, &tools);
  if (isListed && !tools.keys.empty()) return tools;
  *error = isListed ? uikit::FastString(10652) : TavFlt_GetErrorA();
  return std::nullopt;
}

}  // namespace reader
