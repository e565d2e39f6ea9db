#include "filters/framework/tools/tool_session.h"

#include <cstdlib>
#include <mutex>

#include "filters/framework/tools/failure_logging.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "platform/dynamic_library_loading.h"
#include "platform/embedded_resource.h"
#include "uikit/base/locale_resources.h"

namespace framework {
namespace {

// All tool sessions that haven't ended, with the data from which another thread can create a session of its
// own.
struct LiveSessions {
  struct Origin {
    uikit::Key root;
    const uikit::ResourceModule* texts;
  };
  std::mutex lock;
  std::map<const tagTOOLSESSION*, Origin> origins;
};

LiveSessions& GetLiveSessions() {
  static auto* sessions = new LiveSessions;
  return *sessions;
}

}  // namespace

ToolSession::ToolSession(const uikit::Key& root, const uikit::ResourceModule* texts) {
  tools = root;
  resources = texts;
  log = TavFlt_LogMessageA;
  const std::lock_guard guard(GetLiveSessions().lock);
  GetLiveSessions().origins.insert({this, {root, texts}});
}

ToolSession::~ToolSession() {
  {
    const std::lock_guard guard(GetLiveSessions().lock);
    GetLiveSessions().origins.erase(this);
  }
  flt::CatchExceptions(nullptr, [&] { return ReplaceLog(this, nullptr); });
  // Destroy these objects before unloading the libraries, which contain their code.
  keptObjects.clear();
  for (const auto& [path, module] : modules) platform::FreeModule(module);
}

std::unique_ptr<ToolSession> MakePrivateSession(const tagTOOLSESSION* tool) {
  std::unique_lock guard(GetLiveSessions().lock);
  const auto found = GetLiveSessions().origins.find(tool);
  if (found == GetLiveSessions().origins.end()) return nullptr;
  const LiveSessions::Origin origin = found->second;
  guard.unlock();
  return std::make_unique<ToolSession>(origin.root, origin.texts);
}

char* Duplicate(std::string_view text) {
  auto* copy = static_cast<char*>(malloc(text.size() + 1));
  if (!copy) throw std::bad_alloc();
  flt::FltStrNCopy(copy, text, text.size() + 1);
  return copy;
}

}  // namespace framework

using namespace framework;

int32_t TavFlt_BeginToolSession(tagTAVSESSION* manager, const uikit::Key* root, uint32_t locale,
                                tagTOOLSESSION** tool) {
  if (!tool) return TFERR_PARAMETER;
  *tool = nullptr;
  return flt::CatchExceptions(nullptr, [&]() -> int32_t {
    const uikit::ResourceModule* texts =
        uikit::Locale_LoadResourceDLL(nullptr, "", "Fxr%s%s", &locale, nullptr);
    if (!texts) {
      SetLastFailure("Language DLL not found");
      return TFERR_NO_LIBRARY;
    }
    auto* session = new ToolSession(root ? *root : tagTOOLSESSION().tools, texts);
    session->manager = manager;
    session->locale = locale;
    *tool = session;
    return 0;
  });
}

void TavFlt_EndToolSession(tagTOOLSESSION* tool) {
  delete static_cast<ToolSession*>(tool);
}

int32_t TavFlt_LoadStringA(tagTOOLSESSION* tool, uint32_t number, char* buffer, uint32_t size) {
  if (!tool || !buffer || !size) return 0;
  flt::FltStrNCopy(buffer, flt::Messages(tool).GetString(number), size);
  return static_cast<int32_t>(strlen(buffer));
}

int32_t TavFlt_LoadResource(tagTOOLSESSION* tool, uint32_t number, const char* kind, const void** bytes) {
  if (!tool || !bytes) return TFERR_GENERAL;
  *bytes = nullptr;
  for (const uikit::ResourceModule* module = tool->resources; module && !*bytes;
       module = module->GetEnglishModule()) {
    const auto find = reinterpret_cast<platform::FindResourceProc>(
        platform::FindModuleProcedure(module->GetHandle(), platform::kFindResource));
    size_t size;
    if (find) *bytes = find(kind ? (kind + (' ' + std::to_string(number))).c_str() : nullptr, number, &size);
  }
  return *bytes ? TFERR_OK : TFERR_GENERAL;
}

uint32_t TavFlt_SetAutoFileDeleteOptionA(tagTOOLSESSION* tool, uint32_t mode) {
  if (tool && mode <= FLTDELETE_WHEN_ASKED) tool->autoDelete = mode;
  return tool ? tool->autoDelete : mode;
}

void TavFlt_LogFileToDeleteA(tagTOOLSESSION*, const char*, uint32_t) {}
