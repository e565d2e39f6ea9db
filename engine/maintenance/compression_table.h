// The text from which the records of an infobase may copy, made of its own words.
//
//   0 ... 2047   words, each with a blank behind it, the most useful one last
// or, when the texts are looked at as well,
//   0 ... 1747   the words
//   1748 ...     strings without letters that many texts have, such as the codes of their formats
//
// What they leave free is zero.
#pragma once

#include <string>
#include <vector>

#include "engine/model/infobase.h"

namespace engine {

enum class CompressionTable { kUnchanged, kFromWords, kFromWordsAndTexts };

std::vector<uint8_t> MakeCompressionTable(CInfobase& source, CompressionTable kind);
void StoreCompressionTable(CInfobase& copy, common::Bytes table);  // a new infobase

// The table of the innermost master. A file that anybody has open is not touched.
void ExportCompressionFile(CInfobase& infobase, const std::string& path);

}  // namespace engine
