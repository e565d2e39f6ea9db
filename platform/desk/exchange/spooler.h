// The system's print queue.
#pragma once

#include <QStringList>
#include <functional>
#include <string>

#include "platform/desk/types.h"

namespace desk {

// Hands the document in an open file to "lp". False with its words when it refuses, and without any when
// `goesOn` has said no. That is asked ten times a second, and may be empty.
DESK_EXPORT bool SpoolDocument(int document, const QStringList& options,
                               const std::function<bool()>& shouldContinue, std::string* error);

}  // namespace desk
