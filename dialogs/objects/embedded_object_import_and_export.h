// Loads objects from files and stores them in files, using the object handlers for their classes. Before a
// function returns false, it sets the current error. If the user cancels the operation, the functions return
// true.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "manager/tav.h"
#include "platform/desk/common_dialogs.h"

namespace dialogs {

struct ImportFilters {
  std::vector<platform::FileDialogFilter> filters;
  std::vector<std::string> classes;  // the object class for each filter
};
// Lists the file types that can be loaded. The class that loads all types of pictures comes first, followed
// by classes that have their own file types.
bool GetImportFilterString(ImportFilters* list);
// Returns the class that loads this file. This is normally the class for the selected filter. If that filter
// doesn't include the file's extension but another filter does, returns the class for the other filter.
std::string GetImportClass(const ImportFilters& list, size_t filterIndex, const std::string& path);
bool GetExportFilterString(const std::string& handlerClass, std::vector<platform::FileDialogFilter>* filters);
// Returns the format in which an object must be stored, as a file extension. `filterIndex` is the filter that
// the user has selected, and `path` is the name that the user has chosen for the file.
std::string GetStoreFormat(const std::vector<platform::FileDialogFilter>& filters, size_t filterIndex,
                           const std::string& path);
// Looks for the filter that stores the object's picture unchanged, such as JPEG for a photo. If there is one,
// selects this filter in the file dialog, and suggests the name of the original file. `name` is the object's
// name. `request` must already contain the filters.
void SuggestOriginalFile(tagTAV* infobase, const std::string& handlerClass, const tagTAVID& object,
                         const std::string& name, desk::FileDialog* request);

// Returns the class of the handler for this object, or nullopt if this class can't be read.
std::optional<std::string> GetHandlerClass(tagTAV* infobase, const tagTAVID& object);
bool IsStoreToFileSupported(const std::string& handlerClass);

bool LoadObject(ZWND owner, tagTAV* infobase, const std::string& handlerClass, const std::string& path,
                const std::string& name);
bool StoreObject(ZWND owner, tagTAV* infobase, const std::string& handlerClass, const std::string& format,
                 const std::string& path, const tagTAVID& object);

}  // namespace dialogs
