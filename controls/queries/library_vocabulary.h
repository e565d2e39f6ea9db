// The keywords of the query language, translated into the language of the library's texts.
#pragma once

#include "query/vocabulary.h"
#include "uikit/base/locale_resources.h"

namespace controls {

inline query::Vocabulary LibraryVocabulary() {
  return uikit::g_hinstResource ? query::Vocabulary(*uikit::g_hinstResource) : query::Vocabulary();
}

}  // namespace controls
