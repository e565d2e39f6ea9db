// Objects from files and into files, through the handlers of their classes. What answers false has set the
// current error; a transfer that the user cancels has not failed.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "manager/tav.h"
#include "platform/desk/types.h"
#include "platform/file_filter.h"

namespace dialogs {

struct ImportFilters {
  std::vector<platform::FileFilter> filters;
  std::vector<std::string> classes;  // one for each filter
};
// The class for pictures of any type comes first, those with types of their own after it.
bool GetImportFilterString(ImportFilters* list);
// The class that loads this file: that of the chosen entry, or another one when only that has the file's
// extension.
std::string GetImportClass(const ImportFilters& list, size_t filterIndex, const std::string& path);
bool GetExportFilterString(const std::string& handlerClass, std::vector<platform::FileFilter>* filters);
// The format that a handler is asked for when this file is stored with that entry of the list.
std::string GetStoreFormat(const std::vector<platform::FileFilter>& filters, size_t filterIndex,
                           const std::string& path);

// None when the manager can't read it.
std::optional<std::string> GetHandlerClass(tagTAV* infobase, const tagTAVID& object);
bool IsStoreToFileSupported(const std::string& handlerClass);

bool LoadObject(ZWND owner, tagTAV* infobase, const std::string& handlerClass, const std::string& path,
                const std::string& name);
bool StoreObject(ZWND owner, tagTAV* infobase, const std::string& handlerClass, const std::string& format,
                 const std::string& path, const tagTAVID& object);

}  // namespace dialogs
