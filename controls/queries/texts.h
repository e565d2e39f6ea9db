// The numbered texts of the query services and dialogs.
#pragma once

#include <cstdint>

#include "query/vocabulary.h"
#include "uikit/base/locale_resources.h"

namespace controls {

// An entry without a number is one higher than the entry before it. kNoFieldText is 63, so
// kFieldIsFullText is 67. A new entry in such a run would shift those after it to other texts.
enum : uint32_t {
  kNoRecordsText = 25,
  kUnknownLevelText = 61,
  kNoFieldText = 63,
  kNoHighlighterText,
  kNoGroupText,
  kNoRecordsInBranchesText,
  kFieldIsFullText,
  kCancelledText = 73,
  kNoDialogText = 76,
  kNoTemplateText = 78,
  kTemplateVersionText = 79,
  kNoQueryFieldText = 80,
  kSectionsWithHitsText = 81,
  kRecordsWithHitsText = 82,
  kRecordsText = 83,
  kUnknownFaultText = 84,
  // The run from here to kHeadingsText takes the numbers 86 to 93.
  kWordsText = 86,
  kKeywordsText,
  kLevelsText,
  kPartitionsText,
  kFieldsText,
  kHighlightersText,
  kGroupsText,
  kHeadingsText,
  kQueryCaptionText = 135,
  kOpenInfobaseCaptionText = 136,
  kLinkToOtherCaptionText = 137,
  kLinkCaptionText = 138,
  kQueryTooLongText = 139,
  kSearchingText = 143,
  kHitsText = 144,
  kNoComponentText = 145,
  kInfobaseFilterText = 12500,
};

// The keywords in the library's language.
inline query::Vocabulary LibraryVocabulary() {
  // The resources are dereferenced after the test, so a call without them gets a
  // default-constructed vocabulary.
  return uikit::g_hinstResource ? query::Vocabulary(*uikit::g_hinstResource) : query::Vocabulary();
}

}  // namespace controls
