// Names of files as dialogs offer, complete and show them.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/file_filter.h"
#include "uikit/base/key.h"

namespace uikit {

using platform::FileFilter;

// The list as a resource text has it: "Infobases (*.tav)|*.tav|All files (*.*)|*.*|".
std::vector<FileFilter> ParseFilters(std::string_view text);

// Adds a pattern for each word of the key's value "Extensions". False when it has no such value.
bool AddExtensions(const Key& type, std::string* patterns);
// The same for every subkey.
void AddAllExtensions(const Key& types, std::string* patterns);
// Adds a filter for every subkey that has the values "Name" and "Extensions".
void AddAllFilters(const Key& types, std::vector<FileFilter>* filters);

// Gives a name without an extension that of the first pattern of filter `number`, counted from 1. False when
// it has one, when there is no such filter, or when the pattern stands for any extension.
bool FixExtension(std::string* path, const std::vector<FileFilter>& filters, size_t filterNumber);

// The index of the filter that has the file's extension: `chosen`, unless only others have it. "*.*" does not
// count. Where no filter has Word's ".doc" it is Rich Text, which Word opens under that name too.
size_t FindFilterForFile(std::string_view path, const std::vector<FileFilter>& filters,
                         size_t preferredIndex);

// A path of at most `most` characters: its root and as much of its end as fits, as in
// "/home/.../income/tax-code.tav", or else the file's name. When even that is too long: the name with
// `keepName`, else nothing.
std::string AbbreviateName(std::string_view path, size_t maxLength, bool keepName);

// The file that a symbolic link leads to. None for anything else, and for a link that leads nowhere.
std::optional<std::string> ResolveShortcutLink(const std::string& path);

}  // namespace uikit
