#include "engine/model/item_messages.h"

#include "common/exception.h"

namespace engine {

using common::CException;
using common::GetMessageText;

void ThrowMissing(ItemWord word, const STAVID& id, std::source_location where) {
  CException::Throw(5, 4121, {GetMessageText(word), id.serial, id.second, id.replicaLow, id.replicaHigh},
                    where);
}

void ThrowMissing(ItemWord word, std::string_view name, std::source_location where) {
  CException::Throw(5, 4120, {GetMessageText(word), name}, where);
}

void ThrowExists(ItemWord word, std::string_view name, std::source_location where) {
  CException::Throw(4, 4117, {GetMessageText(word), name}, where);
}

}  // namespace engine
