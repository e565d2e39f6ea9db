// File names in dialogs: filters for file types, default extensions, and shortened paths.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/file_dialog_filter.h"
#include "uikit/base/key.h"

namespace uikit {

using platform::FileDialogFilter;

// Parses a list of file filters in the format that resource texts use, such as "Infobases (*.tav)|*.tav|All
// files (*.*)|*.*|".
std::vector<FileDialogFilter> ParseFileFilters(std::string_view text);

// Adds a pattern such as "*.bmp" for each extension that is listed in the value "Extensions" of this key.
// Returns false if the key has no such value.
bool AddExtensions(const Key& typeKey, std::string* patterns);
// Calls `AddExtensions` for every subkey.
void AddAllExtensions(const Key& typesKey, std::string* patterns);
// Adds a filter for every subkey that has the values "Name" and "Extensions".
void AddAllFilters(const Key& typesKey, std::vector<FileDialogFilter>* filters);

// If the file name has no extension, appends the one from the first pattern in a filter. `filterNumber` is
// the position of the filter in the list, counted from 1. Returns false if the name already has an extension,
// if there is no such filter, or if the pattern accepts any extension ("*.*").
bool FixExtension(std::string* path, const std::vector<FileDialogFilter>& filters, size_t filterNumber);

// Returns the index of a filter that matches the file's extension. Returns `preferredIndex` if that filter
// matches, or if none does. "*.*" doesn't count as a match. For a file with Word's extension ".doc", the
// filter for Rich Text is used if no filter has this extension, because Word also opens Rich Text files that
// are named ".doc".
size_t FindFilterForFile(std::string_view path, const std::vector<FileDialogFilter>& filters,
                         size_t preferredIndex);

// Shortens a path to at most `maxLength` characters by leaving out folders in the middle, as in
// "/home/.../income/tax-code.tav", or returns only the file name if that is all that fits. If even the file
// name is too long, returns the whole name if `keepLongName` is true, otherwise an empty string.
std::string AbbreviateName(std::string_view path, size_t maxLength, bool keepLongName);

// Returns the file that a symbolic link points to. Returns nothing if the path isn't a symbolic link or if
// the link is broken.
std::optional<std::string> ResolveShortcutLink(const std::string& path);

}  // namespace uikit
