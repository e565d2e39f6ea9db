#include "production/base/messages.h"

#include <map>
#include <mutex>

#include "common/locale.h"
#include "production/base/session.h"
#include "uikit/base/locale_resources.h"

namespace production {

std::string MessageText(uint32_t number, std::initializer_list<common::Insert> inserts) {
  return common::FormatPrintf(uikit::FastString(number), inserts);
}

const std::vector<std::string>& ListMessageTexts(uint32_t number) {
  static auto* const mutex = new std::mutex;
  static auto* const known = new std::map<uint32_t, std::vector<std::string>>;
  const std::lock_guard lock(*mutex);
  const auto [texts, isNew] = known->try_emplace(number);
  if (!isNew) return texts->second;
  for (const uint32_t locale : common::ListLocales()) {
    const uikit::ResourceModule* module = uikit::LoadLocaleDLL(nullptr, locale, kResourcePattern);
    if (const char* text = module ? module->FindString(number) : nullptr) texts->second.emplace_back(text);
  }
  return texts->second;
}

bool ATMessage(MessageKind kind, uint32_t number, std::initializer_list<common::Insert> inserts) {
  return TheUser().Tell(kind, MessageText(number, inserts));
}

bool Refuse(MessageKind kind, uint32_t number, std::initializer_list<common::Insert> inserts) {
  ATMessage(kind, number, inserts);
  return false;
}

int32_t ATGetError(int32_t code) {
  constexpr int32_t kFirst = 2000, kLast = 2598;
  return code >= kFirst && code <= kLast ? code : 0;
}

}  // namespace production
