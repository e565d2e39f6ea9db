// Describes where a document is imported.
#pragma once

#include <cstdint>

namespace flt {

// What the infobase contains before the import. This is the option "Target" of an import session. The option
// "Depth" is the depth of the highest level that the document's headings can get, counted from 1. With 0, the
// default, they keep their own levels.
enum class ImportTarget : int32_t {
  kNewBook,   // nothing, because the infobase is being built
  kEmpty,     // no text; definitions and the page header can come from documents that the user has deleted
  kFewWords,  // a single record; the document still determines the formats of the levels
  kText       // text whose look must not change
};

}  // namespace flt
