/*
 * Derives the title of a document from the path of its file.
 */
#include "app_framework/documents/document_base.h"

#include "platform/path.h"

namespace app_framework {

void DocumentBase::SetPathName(const std::string& path) {
  path_ = path;
  SetTitle(platform::GetFileName(path));
}

}  // namespace app_framework
