#include "infobase_builder/base/user_messages.h"

#include <map>
#include <mutex>

#include "common/locale.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "uikit/base/locale_resources.h"

namespace infobase_builder {

std::string GetMessageText(uint32_t textId, std::initializer_list<common::Insert> inserts) {
  return common::FormatPrintf(uikit::FastString(textId), inserts);
}

const std::vector<std::string>& GetMessageTranslations(uint32_t textId) {
  static auto* const mutex = new std::mutex;
  static auto* const known = new std::map<uint32_t, std::vector<std::string>>;
  const std::lock_guard lock(*mutex);
  const auto [texts, isNew] = known->try_emplace(textId);
  if (!isNew) return texts->second;
  for (const uint32_t locale : common::ListLocales()) {
    const uikit::ResourceModule* module = uikit::LoadLocaleDLL(nullptr, locale, kResourcePattern);
    if (const char* text = module ? module->FindString(textId) : nullptr) texts->second.emplace_back(text);
  }
  return texts->second;
}

bool ATMessage(MessageKind kind, uint32_t textId, std::initializer_list<common::Insert> inserts) {
  return GetUser().ShowMessage(kind, GetMessageText(textId, inserts));
}

bool ShowErrorAndFail(MessageKind kind, uint32_t textId, std::initializer_list<common::Insert> inserts) {
  ATMessage(kind, textId, inserts);
  return false;
}

int32_t ATGetError(int32_t code) {
  constexpr int32_t kFirst = 2000, kLast = 2598;
  return code >= kFirst && code <= kLast ? code : 0;
}

}  // namespace infobase_builder
