/*
 * Builds the exceptions for items that are missing or whose name is taken. The word for the item's
 * type is looked up by message number and inserted into the error text. `where` is passed on, so
 * that the error carries the caller's location instead of one here.
 */
#include "engine/model/not_found_and_duplicate_name_errors.h"

#include "common/exception.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using common::GetMessageText;

void ThrowNotFound(uint32_t itemTypeMessage, const STAVID& id, std::source_location where) {
  CException::Throw(TAV_NOT_FOUND, msg::kIdNotFound,
                    {GetMessageText(itemTypeMessage), id.serial, id.second, id.replicaLow, id.replicaHigh},
                    where);
}

void ThrowNotFound(uint32_t itemTypeMessage, std::string_view name, std::source_location where) {
  CException::Throw(TAV_NOT_FOUND, msg::kNameNotFound, {GetMessageText(itemTypeMessage), name}, where);
}

void ThrowNameExists(uint32_t itemTypeMessage, std::string_view name, std::source_location where) {
  CException::Throw(TAV_EXISTS, msg::kNameInUse, {GetMessageText(itemTypeMessage), name}, where);
}

}  // namespace engine
