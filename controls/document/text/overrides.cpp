/*
 * Works in two passes. The first compares every attribute set with the first one it met and notes
 * what differs; the second rewrites the paragraphs with that knowledge, so it can't start before
 * the first is complete. A paragraph that comes out equal is returned as the same pointer, which
 * lets `Record::TransformParagraphs` keep sharing unchanged tables.
 */
#include "controls/document/text/overrides.h"

namespace document {
namespace {

// Collects the attributes of several runs or paragraphs. Afterwards, the call operator removes from an
// attribute set everything that was the same in all of them.
template <class Attributes>
class Variation {
 public:
  void Add(const Attributes& attributes) {
    // Only a pointer is kept, so the attributes must stay alive until the last `Add`.
    if (!first_) first_ = &attributes;
    styleVaries_ |= attributes.style != first_->style;
    // The XOR finds members that only one of the two sets specifies: masks 0b011 and 0b001 give
    // 0b010. Comparing with the first set is enough, because sets that all equal it also equal
    // each other.
    members_ |= (attributes.local.mask ^ first_->local.mask) | Differences(attributes.local, first_->local);
  }

  void operator()(Attributes& attributes) const {
    if (!styleVaries_) attributes.style = {};
    attributes.local = Canonical(attributes.local, members_);
  }

 private:
  const Attributes* first_ = nullptr;
  bool styleVaries_ = false;
  uint32_t members_ = 0;
};

// Adds the attributes of the runs that begin before `end`.
void AddRuns(Variation<CharAttributes>& variation, const Paragraph& paragraph, uint32_t end) {
  // A run counts if it begins before `end`, even if it reaches beyond. With "ab" and an end mark,
  // `end` is 2: a run [0, 3) counts, a run [2, 3) doesn't.
  for (size_t index = 0; index < paragraph.runs.size() && paragraph.RunStart(index) < end; ++index)
    variation.Add(*paragraph.runs[index].attributes);
}

}  // namespace

ParagraphPtr RemoveUniformOverrides(const ParagraphPtr& paragraph) {
  Variation<CharAttributes> characters;
  AddRuns(characters, *paragraph, paragraph->Length() - 1);
  // The end mark's run is changed too, although it may not have been counted.
  return ChangeCharAttributes(paragraph, characters);
}

Record RemoveUniformOverrides(const Record& record) {
  Variation<CharAttributes> characters;
  Variation<ParaAttributes> paragraphs;
  record.ForEachParagraph(0, record.Length(), [&](const TextLocation& place) {
    const bool isLast = place.ParagraphEnd() == record.Length();
    // `isLast` subtracts 1 only in the last paragraph, so the end marks of the others do count.
    AddRuns(characters, *place.paragraph, place.paragraph->Length() - isLast);
    paragraphs.Add(*place.paragraph->attributes);
    return true;
  });
  return record.TransformParagraphs([&](const ParagraphPtr& paragraph) {
    return ChangeParaAttributes(ChangeCharAttributes(paragraph, characters), paragraphs);
  });
}

ParagraphPtr ChangeCharAttributes(const ParagraphPtr& paragraph,
                                  const std::function<void(CharAttributes&)>& change) {
  Paragraph made{.marks = paragraph->marks, .attributes = paragraph->attributes, .note = paragraph->note};
  bool changed = false;
  for (Run run : paragraph->runs) {
    CharAttributes attributes = *run.attributes;
    change(attributes);
    changed |= attributes != *run.attributes;
    run.attributes = Interned(attributes);
    // `made.Length()` is where this run starts, as all earlier runs have been appended. `Append`
    // also joins neighbors that have become alike.
    made.Append(std::string_view(paragraph->text).substr(made.Length(), run.end - made.Length()), run);
  }
  return changed ? std::make_shared<const Paragraph>(std::move(made)) : paragraph;
}

ParagraphPtr ChangeParaAttributes(const ParagraphPtr& paragraph,
                                  const std::function<void(ParaAttributes&)>& change) {
  ParaAttributes attributes = *paragraph->attributes;
  change(attributes);
  if (attributes == *paragraph->attributes) return paragraph;
  auto made = std::make_shared<Paragraph>(*paragraph);
  made->attributes = Interned(attributes);
  return made;
}

}  // namespace document
