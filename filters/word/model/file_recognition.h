// Decides which of the filters for Word documents imports a file.
#pragma once

#include <initializer_list>
#include <string>

#include "filters/kit/session.h"

namespace word {

constexpr uint16_t kWord2Identifier = 0xA5DB, kWord6Identifier = 0xA5DC, kWord97Identifier = 0xA5EC;

// Returns the path of LibreOffice, which converts documents that the other filters can't read. Returns an
// empty string if it isn't installed.
std::string FindOffice();

// Reports whether a reader can import this file. `identifiers` are the 16-bit numbers with which the
// documents of that reader begin. If LibreOffice is installed, fast-saved documents are left to LibreOffice.
// In a fast-saved document, Word has only appended the changes instead of rewriting the text.
ISMYFILE RecognizeFile(const std::string& path, std::initializer_list<uint16_t> identifiers);

bool IsFastSaved(const std::string& path);

// Reports whether a fast save has stored format changes in or before the piece table, which lists the parts
// of the text in a Word 97 document. The header also has a flag for fast saves, but this flag isn't reliable,
// because WPS Office always sets it.
bool HasFastSavedChanges(std::string_view pieces);

}  // namespace word
