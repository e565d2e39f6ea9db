#include "controls/document/editor/duplicate_bookmark_removal.h"

#include <map>

#include "controls/document/view/record_reader.h"
#include "controls/errors/exceptions_and_error_codes.h"

namespace document {
namespace {

bool IsNamed(const Mark& mark) {
  return mark.kind == Mark::Kind::kDestination || mark.kind == Mark::Kind::kBookmark;
}

bool HasNamedMarks(const Record& record) {
  return !record.ForEachParagraph(0, record.Length(), [](const TextLocation& place) {
    return std::ranges::none_of(place.paragraph->marks, IsNamed);
  });
}

// Looks up whether a destination or bookmark already exists in the infobase. This finds only those in records
// that have been written to the infobase.
class ExistingMarks {
 public:
  ExistingMarks(Editor& editor, const tagTAVID& ignoredRecord)
      : page_(editor.Records().Page()), ignoredRecord_(ignoredRecord) {
    if (!page_) page_ = all_.emplace(editor.Infobase()).Page();
  }

  bool Has(const Mark& mark) {
    if (!IsNamed(mark)) return false;
    const auto [known, isNew] = known_.try_emplace(mark.id);
    uint32_t index = 0;
    int32_t missing = 0;
    const auto find = mark.kind == Mark::Kind::kBookmark ? Tav_FindBookmark : Tav_FindDestination;
    tagTAVID record{};
    if (isNew)
      known->second =
          find(page_, &mark.id, &index, &missing) == TAV_OK &&
          (missing || Tav_GetRecordID(page_, index, &record) != TAV_OK || record != ignoredRecord_);
    return known->second;
  }

 private:
  tagTAVPAGE* page_;
  const tagTAVID ignoredRecord_;
  std::optional<AllRecords> all_;
  std::map<tagTAVID, bool> known_;
};

}  // namespace

void RemoveDuplicateMarks(Editor& editor, Fragment& fragment, const tagTAVID& replacedRecord) {
  if (std::ranges::none_of(fragment, HasNamedMarks)) return;
  // If some changed records can't be written, the lookup would miss their marks. In this case, keep all marks
  // in the fragment, because a duplicate mark is better than a lost one.
  if (controls::Guarded([&] { editor.GetRecordWriter().Flush(); }) != ZRCTRL_OK) return;
  ExistingMarks existing(editor, replacedRecord);
  const auto exists = [&](const Mark& mark) { return existing.Has(mark); };
  for (Record& record : fragment) {
    record = record.TransformParagraphs([&](const ParagraphPtr& paragraph) -> ParagraphPtr {
      if (std::ranges::none_of(paragraph->marks, exists)) return paragraph;
      auto changed = std::make_shared<Paragraph>(*paragraph);
      std::erase_if(changed->marks, exists);
      return changed;
    });
  }
}

}  // namespace document
