// The keywords of the query language in the language that the library uses for its texts.
#pragma once

#include "query/vocabulary.h"
#include "uikit/base/locale_resources.h"

namespace controls {

inline query::Vocabulary LibraryVocabulary() {
  return uikit::g_hinstResource ? query::Vocabulary(*uikit::g_hinstResource) : query::Vocabulary();
}

}  // namespace controls
