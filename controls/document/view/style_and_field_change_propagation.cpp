/*
 * Brings the loaded records up to date after definitions were written or deleted.
 * `IsDefinitionChange` picks out the relevant events, and `ApplyDefinitionChanges` applies them
 * within a single layout change. A deletion removes the references to the ID from the text. After
 * a write, the text stays the same, and only its formats must be determined again.
 */
#include "controls/document/view/style_and_field_change_propagation.h"

#include "controls/document/text/format_override_removal.h"

namespace document {
namespace {

// The low 16 bits of an event tell what happened, and the bits above them tell which kind of
// definition is affected.
constexpr uint32_t kChangeBits = 0xFFFF;

void RemoveReference(CharAttributes& attributes, uint32_t kind, const tagTAVID& id) {
  if (kind == TAV_EVENT_FIELD) std::erase(attributes.fields, id);
  if (kind == TAV_EVENT_HIGHLIGHTER && attributes.highlighter == id) attributes.highlighter = {};
  if (kind == TAV_EVENT_CHAR_STYLE && attributes.style == id) attributes.style = {};
  if (kind == TAV_EVENT_LINK_STYLE && attributes.linkStyle == id) attributes.linkStyle = {};
}

bool IsDeletion(const DefinitionChange& change) {
  return (change.event & kChangeBits) == TAV_EVENT_REMOVED;
}

// If a definition was deleted, returns the record without references to it. Formats that the text itself
// specifies are kept.
Record ApplyChange(const Record& record, const DefinitionChange& change) {
  const uint32_t kind = change.event & ~kChangeBits;
  if (!IsDeletion(change)) return record;
  if (kind == TAV_EVENT_LEVEL) {
    if (record.level != change.id) return record;
    Record changed = record;
    changed.level = {};
    return changed;
  }
  // Paragraphs refer to paragraph styles, and the record itself refers to its level. The other
  // kinds are referred to by character attributes, which are handled below.
  if (kind == TAV_EVENT_PARA_STYLE) {
    return record.TransformParagraphs([&](const ParagraphPtr& paragraph) {
      return ChangeParaAttributes(paragraph, [&](ParaAttributes& own) {
        if (own.style == change.id) own.style = {};
      });
    });
  }
  return record.TransformParagraphs([&](const ParagraphPtr& paragraph) {
    return ChangeCharAttributes(
        paragraph, [&](CharAttributes& attributes) { RemoveReference(attributes, kind, change.id); });
  });
}

}  // namespace

bool IsDefinitionChange(uint32_t event) {
  constexpr uint32_t kKinds = TAV_EVENT_LEVEL | TAV_EVENT_FIELD | TAV_EVENT_HIGHLIGHTER |
                              TAV_EVENT_PARA_STYLE | TAV_EVENT_CHAR_STYLE | TAV_EVENT_LINK_STYLE;
  const uint32_t change = event & kChangeBits;
  // Both halves must match. Other changes to a definition, such as any that sets further low bits,
  // are ignored.
  return (event & kKinds) && (change == TAV_EVENT_REMOVED || change == TAV_EVENT_WRITTEN);
}

void ApplyDefinitionChanges(DocumentViewModel& view, std::span<const DefinitionChange> changes) {
  view.ChangeLayout([&] {
    // Must come before the texts are set, or cached looks of the old definitions could be used
    // again.
    view.GetTypesetter().ClearCache();
    for (const auto& [index, record] : view.Records().Loaded()) {
      // Each change starts from the result of the previous one, so several deletions add up.
      for (const DefinitionChange& change : changes)
        record->layout.SetText(ApplyChange(record->layout.Text(), change));
    }
  });
  // The attributes for typed text may refer to the deleted definition. Reset them.
  if (std::ranges::any_of(changes, IsDeletion)) {
    view.ResetTypingRun();
    view.SetDeletedText({});
  }
}

}  // namespace document
