// The order of names that a user sees: 2 comes before 10, and capitals make no difference.
#pragma once

#include <QCollator>

#include "platform/desk/types.h"

namespace desk {

DESK_EXPORT const QCollator& NameOrder();

}  // namespace desk
