// Which of the filters for Word documents reads a file.
#pragma once

#include <initializer_list>
#include <string>

#include "filters/kit/session.h"

namespace word {

constexpr uint16_t kWord2Identifier = 0xA5DB, kWord6Identifier = 0xA5DC, kWord97Identifier = 0xA5EC;

// The program that reads what the other filters can't; empty when it is not installed.
std::string FindOffice();

// The answer of the reader of documents that begin with one of these words. Where LibreOffice is installed,
// fast-saved ones are left to that.
ISMYFILE RecognizeFile(const std::string& path, std::initializer_list<uint16_t> identifiers);

bool IsFastSaved(const std::string& path);

// Whether a fast save has put changes of formats into Word 97's table of pieces, or before it. The flag in
// the header alone does not tell: WPS Office always sets it.
bool HasFastSavedChanges(std::string_view pieces);

}  // namespace word
