// Sends documents to the system's print queue.
#pragma once

#include <QStringList>
#include <functional>
#include <string>

#include "platform/desk/types.h"

namespace desk {

// Passes an open file with a document to the program "lp". If lp rejects the document, returns false, and
// `error` contains lp's message. If `shouldContinue` isn't null, it is called ten times a second. As soon as
// it returns false, printing is canceled. The result is then false too, but `error` is empty.
DESK_EXPORT bool SpoolDocument(int documentDescriptor, const QStringList& options,
                               const std::function<bool()>& shouldContinue, std::string* error);

}  // namespace desk
