#include "reader/shell/extensions/extension_manager.h"

#include <algorithm>
#include <deque>
#include <set>

#include "platform/code_page.h"
#include "platform/desk/messages.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"
#include "reader/shell/infobase_view_api.h"
#include "reader/shell/model/main_window_settings.h"
#include "reader/shell/resources/frame.enu.h"
#include "uikit/commands/command_manager.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

struct KXES {
  void* module;
  KxEntryProc entry;
  // Any value that the extension wants to receive with each notification. The extension gets a pointer to
  // this member when it starts, and can store the value there.
  uintptr_t instance = 0;
};

std::deque<KXES>& Slots() {
  static auto* slots = new std::deque<KXES>;
  return *slots;
}

int notifying = 0;

template <class T>
uintptr_t ToWord(T value) {
  if constexpr (std::is_pointer_v<T>) {
    return reinterpret_cast<uintptr_t>(value);
  } else {
    return static_cast<uintptr_t>(value);
  }
}

template <class First, class Second>
intptr_t Notify(const KXES& slot, int32_t code, First first, Second second) {
  ++notifying;
  const intptr_t result = slot.entry(slot.instance, code, ToWord(first), ToWord(second));
  --notifying;
  return result;
}

template <class First, class Second>
void NotifyAll(int32_t code, First first, Second second) {
  for (const KXES& slot : Slots()) Notify(slot, code, first, second);
}

std::set<uint32_t> GetAllCommands() {
  std::set<uint32_t> ids;
  for (const std::string& category : uikit::CmdMgr_EnumCategories()) {
    for (const tagZRCMDINFOA* command : uikit::CmdMgr_EnumCommands(category)) ids.insert(command->uCommandID);
  }
  return ids;
}

// Libraries are never unloaded, because Qt may still have pointers to their code.
void Load(const std::string& path, KxMsgProc requests) {
  void* module = platform::LoadModule(path);
  const auto entry = reinterpret_cast<KxEntryProc>(
      module ? platform::FindModuleProcedure(module, "KxExtensionProc") : nullptr);
  if (!entry) return;
  const std::set<uint32_t> before = GetAllCommands();
  KXES& slot = Slots().emplace_back(KXES{module, entry});
  if (Notify(slot, KX_START, &slot.instance, requests) != KX_STOP) return;
  for (const uint32_t id : GetAllCommands()) {
    if (!before.contains(id)) uikit::CmdMgr_UnRegisterCommand(id);
  }
  Slots().pop_back();
}

void LoadList(const uikit::Key& list, KxMsgProc requests) {
  for (const std::string& name : list.GetSubkeyNames()) {
    if (const std::string path = list.GetSubkey(name).Read().value_or(""); !path.empty())
      Load(path, requests);
  }
}

// A query in the structure that extensions receive. The buffer is large enough for a longer text, because
// extensions can change the query.
class QueryRecord {
 public:
  QueryRecord(const std::string& text, QueryType type) : buffer_(text) {
    buffer_.resize(std::max<size_t>(text.size(), KX_QUERY_SIZE));
    record_ = {sizeof record_, buffer_.data(), type & kNaturalQuery, type & kQueryCheckedBranches};
  }

  tagKXQUERY* Get() { return &record_; }
  std::string Text() const { return record_.text ? record_.text : ""; }
  QueryType Type() const { return MakeQueryType(record_.natural, record_.checkedBranches); }

 private:
  std::string buffer_;
  tagKXQUERY record_;
};

}  // namespace

void ExtMgr_FirePreOpen(const std::string& locator) {
  NotifyAll(KX_PRE_OPEN, locator.c_str(), 0);
}
void ExtMgr_FireOpen(ZWND view) {
  NotifyAll(KX_EVENT, view, KX_EVENT_OPEN);
}
void ExtMgr_FirePostOpen(const std::string& locator, ZWND view) {
  NotifyAll(KX_POST_OPEN, locator.c_str(), view);
}
void ExtMgr_FirePreClose(ZWND view, bool keepWindow) {
  NotifyAll(KX_PRE_CLOSE, view, keepWindow);
}
void ExtMgr_FireClose(ZWND view) {
  NotifyAll(KX_EVENT, view, KX_EVENT_CLOSE);
}
void ExtMgr_FirePostClose(ZWND view, bool keepWindow) {
  NotifyAll(KX_POST_CLOSE, view, keepWindow);
}
void ExtMgr_FireQuery(ZWND view) {
  NotifyAll(KX_EVENT, view, KX_EVENT_QUERY);
}
void ExtMgr_FirePostLink(ZWND view, const tagTAVLINKA* link) {
  NotifyAll(KX_POST_LINK, view, link);
}
void ExtMgr_FirePostActiveViewChange(ZWND view, int32_t tab) {
  NotifyAll(KX_POST_TAB, view, tab);
}
void ExtMgr_FirePreActiveControlChange(ZWND view, ZWND control) {
  NotifyAll(KX_PRE_CONTROL, view, control);
}
void ExtMgr_FirePostActiveControlChange(ZWND view, ZWND control) {
  NotifyAll(KX_POST_CONTROL, view, control);
}
void ExtMgr_FireSetFocusTavWndChange(ZWND oldView, ZWND newView) {
  NotifyAll(KX_FOCUS, oldView, newView);
}
void ExtMgr_FireIdle(ZWND view) {
  NotifyAll(KX_EVENT, view, KX_EVENT_IDLE);
}
void ExtMgr_FireFrameLoadCompleted(ZWND frame, const std::string& commandLine) {
  NotifyAll(KX_FRAME_LOADED, frame, commandLine.c_str());
}

bool ExtMgr_FirePreQueryChange(ZWND view, std::string* text, QueryType* type) {
  for (const KXES& slot : Slots()) {
    QueryRecord query(*text, *type);
    const intptr_t result = Notify(slot, KX_PRE_QUERY, view, query.Get());
    if (result == KX_VETO) return false;
    if (result == KX_CHANGED) {
      *text = query.Text();
      *type = query.Type();
    }
  }
  return true;
}

void ExtMgr_FirePostQueryChange(ZWND view, const std::string& text, QueryType type) {
  for (const KXES& slot : Slots()) Notify(slot, KX_POST_QUERY, view, QueryRecord(text, type).Get());
}

bool ExtMgr_FireLink(ZWND view, const tagTAVLINKA* link) {
  for (const KXES& slot : Slots()) {
    const intptr_t before = Notify(slot, KX_PRE_LINK, view, link);
    if (before == KX_VETO) return true;
    if (before == KX_STOP) break;
    const intptr_t result = Notify(slot, KX_LINK, view, link);
    if (result == KX_HANDLED) return true;
    if (result == KX_STOP) break;
  }
  return uikit::Brevio_Fail(
      msg::kCannotFollowLink,
      {std::string_view(link->typeName, strnlen(link->typeName, sizeof link->typeName))});
}

bool ExtMgr_FirePreActiveViewChange(ZWND view, int32_t tab) {
  return std::ranges::none_of(
      Slots(), [&](const KXES& slot) { return Notify(slot, KX_PRE_TAB, view, tab) == KX_VETO; });
}

void* ExtMgr_FindModule(std::string_view name) {
  const std::string fileName = platform::MakeModuleFileName(platform::GetFileName(name));
  for (const KXES& slot : Slots()) {
    if (platform::EqualNoCase(platform::GetFileName(platform::GetModulePath(slot.module)), fileName))
      return slot.module;
  }
  return nullptr;
}

ZWND ExtMgr_FireGetPaneControl(ZWND parent, void* module, int32_t viewId, int32_t pane) {
  const auto slot = std::ranges::find(Slots(), module, &KXES::module);
  if (slot == Slots().end()) return nullptr;
  return reinterpret_cast<ZWND>(Notify(*slot, KX_PANE_CONTROL, parent, desk::CombineWords(viewId, pane)));
}

namespace shell {

void ExtMgr_Initialize(const uikit::Key* key, KxMsgProc requestProc) {
  const uikit::Key installed(uikit::KeyRoot::kMachine, kReaderKey);
  LoadList(installed.GetSubkey("Extensions"), requestProc);
  if (key && !(key->GetRoot() == installed.GetRoot() &&
               platform::EqualNoCase(key->GetPath(), installed.GetPath()))) {
    LoadList(key->GetSubkey("Extensions"), requestProc);
  }
}

void ExtMgr_Terminate() {
  NotifyAll(KX_END, 0, 0);
  Slots().clear();
}

std::vector<void*> ExtMgr_Enum() {
  std::vector<void*> modules;
  for (const KXES& slot : Slots()) modules.push_back(slot.module);
  return modules;
}

uintptr_t ExtMgr_FindExtension(void* module) {
  const auto slot = std::ranges::find(Slots(), module, &KXES::module);
  return slot == Slots().end() ? 0 : slot->instance;
}

bool ExtMgr_IsNotifying() {
  return notifying > 0;
}

}  // namespace shell
}  // namespace reader
