// Sends documents to the print queue of the system.
#pragma once

#include <QStringList>
#include <functional>
#include <string>

#include "platform/desk/types.h"

namespace desk {

// Passes a document, which is an open file, to the program "lp". If lp rejects the document, returns false
// and lp's error message. `shouldContinue` can be null. Otherwise it is called ten times a second, and as
// soon as it returns false, printing is canceled. The function then returns false and an empty message.
DESK_EXPORT bool SpoolDocument(int document, const QStringList& options,
                               const std::function<bool()>& shouldContinue, std::string* error);

}  // namespace desk
