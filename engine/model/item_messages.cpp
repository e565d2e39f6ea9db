/*
 * Turns a missing item or a taken name into an exception. Each function resolves the item type,
 * itself a message number, with GetMessageText before inserting it into the message, and passes on
 * `where`, so that the location is the caller's.
 */
#include "engine/model/item_messages.h"

#include "common/exception.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using common::GetMessageText;

void ThrowMissing(uint32_t word, const STAVID& id, std::source_location where) {
  CException::Throw(TAV_NOT_FOUND, msg::kIdNotFound,
                    {GetMessageText(word), id.serial, id.second, id.replicaLow, id.replicaHigh}, where);
}

void ThrowMissing(uint32_t word, std::string_view name, std::source_location where) {
  CException::Throw(TAV_NOT_FOUND, msg::kNameNotFound, {GetMessageText(word), name}, where);
}

void ThrowExists(uint32_t word, std::string_view name, std::source_location where) {
  CException::Throw(TAV_EXISTS, msg::kNameInUse, {GetMessageText(word), name}, where);
}

}  // namespace engine
