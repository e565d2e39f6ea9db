/*
 * Removes uniform styles and format members in two passes. The first collects the attributes of
 * the runs or paragraphs and notes which members vary; the second rewrites the attributes and
 * keeps only those members. The second pass can't begin until the first has seen the whole text,
 * because a later run can still make a member vary. Paragraphs are shared, so the rewriting builds
 * new ones and returns the original pointer where nothing changed.
 */
#include "controls/document/text/format_override_removal.h"

#include <type_traits>

namespace document {
namespace {

// Removes attributes that several runs or paragraphs have in common. First call `Add` with the attributes of
// each run or paragraph. Then call the object as a function to remove the common attributes from each of
// them.
template <class Attributes>
class UniformOverrideRemover {
 public:
  void Add(const Attributes& attributes) {
    if (!first_) first_ = &attributes;
    styleVaries_ |= attributes.style != first_->style;
    // A member varies if only some of the runs set it, or if its values differ. If two runs are
    // bold and only the second is italic, the masks differ in the italic bit, so bold is removed
    // and italic stays.
    members_ |=
        (attributes.local.mask ^ first_->local.mask) | GetDifferingMembers(attributes.local, first_->local);
    // Counts the font as varying even if it is uniform, so that the second pass keeps it in every
    // run that sets one.
    if constexpr (std::is_same_v<Attributes, CharAttributes>)
      if (HasForeignCharacterSet(attributes.local)) members_ |= TAVCHAR_FONT;
  }

  void operator()(Attributes& attributes) const {
    // Without any `Add`, as in a paragraph that has only its end mark, the style and all members
    // are removed.
    if (!styleVaries_) attributes.style = {};
    attributes.local = MakeCanonical(attributes.local, members_);
  }

 private:
  const Attributes* first_ = nullptr;
  bool styleVaries_ = false;
  uint32_t members_ = 0;
};

// Adds the attributes of the runs that begin before `end`.
void AddRuns(UniformOverrideRemover<CharAttributes>& remover, const Paragraph& paragraph, uint32_t end) {
  for (size_t index = 0; index < paragraph.runs.size() && paragraph.RunStart(index) < end; ++index)
    remover.Add(*paragraph.runs[index].attributes);
}

}  // namespace

ParagraphPtr RemoveUniformOverrides(const ParagraphPtr& paragraph) {
  UniformOverrideRemover<CharAttributes> characters;
  AddRuns(characters, *paragraph, paragraph->Length() - 1);
  return ChangeCharAttributes(paragraph, characters);
}

Record RemoveUniformOverrides(const Record& record) {
  UniformOverrideRemover<CharAttributes> characters;
  UniformOverrideRemover<ParaAttributes> paragraphs;
  record.ForEachParagraph(0, record.Length(), [&](const TextLocation& location) {
    const bool isLast = location.ParagraphEnd() == record.Length();
    // Only the end mark of the last paragraph is left out. Those of earlier paragraphs count as
    // text.
    AddRuns(characters, *location.paragraph, location.paragraph->Length() - isLast);
    paragraphs.Add(*location.paragraph->attributes);
    return true;
  });
  return record.TransformParagraphs([&](const ParagraphPtr& paragraph) {
    return ChangeParaAttributes(ChangeCharAttributes(paragraph, characters), paragraphs);
  });
}

ParagraphPtr ChangeCharAttributes(const ParagraphPtr& paragraph,
                                  const std::function<void(CharAttributes&)>& change) {
  Paragraph changed{.marks = paragraph->marks, .attributes = paragraph->attributes, .note = paragraph->note};
  bool hasChanged = false;
  for (Run run : paragraph->runs) {
    CharAttributes attributes = *run.attributes;
    change(attributes);
    hasChanged |= attributes != *run.attributes;
    run.attributes = InternedValue(attributes);
    // `changed` already contains everything before this run, so its length is where the run
    // starts. If runs end at 3 and 5, the second step takes 2 characters from offset 3.
    changed.Append(std::string_view(paragraph->text).substr(changed.Length(), run.end - changed.Length()),
                   run);
  }
  return hasChanged ? std::make_shared<const Paragraph>(std::move(changed)) : paragraph;
}

ParagraphPtr ChangeParaAttributes(const ParagraphPtr& paragraph,
                                  const std::function<void(ParaAttributes&)>& change) {
  ParaAttributes attributes = *paragraph->attributes;
  change(attributes);
  if (attributes == *paragraph->attributes) return paragraph;
  auto changed = std::make_shared<Paragraph>(*paragraph);
  changed->attributes = InternedValue(attributes);
  return changed;
}

}  // namespace document
