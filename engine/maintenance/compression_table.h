// Creates the compression table of an infobase. This is a text with frequent words. Compressed records refer
// to parts of it instead of containing these words themselves.
//
//   0 ... 2047   words, each followed by a blank, the most useful one last
//
// If the texts of the records are also analyzed, the table contains:
//
//   0 ... 1747   the words
//   1748 ...     strings without letters that many texts contain, such as the codes of their formats
//
// Unused bytes are zero.
#pragma once

#include <string>
#include <vector>

#include "engine/model/infobase.h"

namespace engine {

enum class CompressionTable { kUnchanged, kFromWords, kFromWordsAndTexts };

std::vector<uint8_t> MakeCompressionTable(CInfobase& source, CompressionTable kind);
void StoreCompressionTable(CInfobase& copy, common::Bytes table);  // `copy` must be a new infobase

// Writes the table of the innermost master to a file. If any program has this file open, it isn't
// overwritten.
void ExportCompressionFile(CInfobase& infobase, const std::string& path);

}  // namespace engine
