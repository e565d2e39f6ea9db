#include "production/base/messages.h"

#include "production/base/session.h"
#include "uikit/base/locale_resources.h"

namespace production {

std::string MessageText(uint32_t number, std::initializer_list<common::Insert> inserts) {
  return common::FormatPrintf(uikit::FastString(number), inserts);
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
