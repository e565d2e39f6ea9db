// The keywords of the query language, translated into the language of the library's texts.
#pragma once

#include "query/localized_keywords.h"
#include "uikit/base/locale_resources.h"

namespace controls {

inline query::LocalizedKeywords GetLibraryKeywords() {
  return uikit::g_hinstResource ? query::LocalizedKeywords(*uikit::g_hinstResource)
                                : query::LocalizedKeywords();
}

}  // namespace controls
