// Creates the compression table of an infobase, which is a text that consists of frequent words. Compressed
// records refer to parts of this text instead of containing these words themselves.
//
//   0 ... 2047   words, each followed by a blank, the most useful one last
//
// If the texts of the records are also analyzed, the table contains:
//
//   0 ... 1747   the words
//   1748 ...     strings without letters that many texts contain, such as formatting codes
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

// Writes the compression table to a file. For a shadow, this is the table of the last master in its chain of
// masters. If any program has the file open, it isn't overwritten, and an exception is thrown.
void ExportCompressionFile(CInfobase& infobase, const std::string& path);

}  // namespace engine
