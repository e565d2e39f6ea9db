/*
 * Examines the text from the selection's start to its end and condenses it into answers for
 * commands and their display: which attributes are mixed, which character supplies the format or
 * link, and which marks and fields are present. `ForEachSelectedRecord` is the shared walk;
 * `FindMixedAttributes` and `ForEachSelectedField` pass it a callback that looks at the runs of
 * each record copy. The other functions look up single places near the start or the caret. The
 * loaded text isn't changed here: `ReplaceSymbolFont` returns an edited copy of a run.
 */
#include "controls/document/view/selected_text_formatting.h"

#include <span>

#include "platform/desk/font_character_set.h"

namespace document {
namespace {

// Maximum number of selected records that are compared.
constexpr uint32_t kMaxComparedRecords = 1000;

// Finds the attributes in which the runs, paragraphs and cells of a selection differ from its first run,
// paragraph and cell.
class Comparison {
 public:
  // The first run, paragraph and cell are the baseline for all later comparisons. `first_`,
  // `paragraph_` and `character_` refer to data owned elsewhere, so that data must stay in place
  // until the comparison ends.
  Comparison(Typesetter& typesetter, const Record& record, const TextLocation& first)
      : typesetter_(typesetter),
        isTagged_(record.isTagged),
        first_(first),
        paragraph_(typesetter.GetParaLook(record.level, *first.paragraph)),
        character_(typesetter.GetCharLook(paragraph_, *first.run)) {}

  void Add(const Record& record, const SelectedPart& part) {
    mixed.tagged |= record.isTagged != isTagged_;
    record.ForEachRun(part.from, part.to, [&](const TextLocation& location) {
      // Offsets between the first and last selected cell can include cells outside the selected
      // range. Returning true skips such a run but continues the walk.
      if (part.cells && !part.cells->Contains(*location.cell)) return true;
      const ParaLook& paragraph = typesetter_.GetParaLook(record.level, *location.paragraph);
      // Compares a paragraph once, at its start, instead of once per run. If the selection begins
      // in the middle of a paragraph, that paragraph is skipped, which is harmless because it is
      // the baseline.
      if (location.offset == location.paragraphStart) AddParagraph(paragraph);
      // Cells can only be compared if the baseline is in a table too. If the selection starts
      // outside a table, the cell attributes remain unmixed.
      if (first_.table && location.table && location.offset == location.cellStart) AddCell(location);
      AddRun(*location.run, typesetter_.GetCharLook(paragraph, *location.run));
      return true;
    });
  }

  MixedAttributes mixed;

 private:
  void AddRun(const Run& run, const CharLook& look) {
    const Run& first = *first_.run;
    mixed.heading |= run.isHeading != first.isHeading;
    mixed.link |= !IsSameLink(run.link, first.link);
    // Heading and link belong to the run and not to its look, so they are compared before this
    // shortcut. Runs that share a look are taken to have the same highlighter, styles and format.
    if (&look == &character_) return;
    mixed.highlighter |= run.attributes->highlighter != first.attributes->highlighter;
    mixed.charStyle |= run.attributes->style != first.attributes->style;
    mixed.linkStyle |= run.attributes->linkStyle != first.attributes->linkStyle;
    mixed.characters |= GetDifferingMembers(look.format, character_.format);
  }

  void AddParagraph(const ParaLook& look) {
    if (&look == &paragraph_) return;
    mixed.paraStyle |= look.attributes->style != paragraph_.attributes->style;
    mixed.paragraphs |= GetDifferingMembers(look.format, paragraph_.format);
  }

  void AddCell(const TextLocation& location) {
    mixed.headerColumn |= location.cell->isHeaderColumn != first_.cell->isHeaderColumn;
    mixed.headerRow |= location.cell->isHeaderRow != first_.cell->isHeaderRow;
    mixed.cells |= GetDifferingMembers(location.table->GetEffectiveFormat(*location.cell),
                                       first_.table->GetEffectiveFormat(*first_.cell));
  }

  Typesetter& typesetter_;
  bool isTagged_;
  TextLocation first_;
  // Must be declared before `character_`, whose initializer uses it.
  const ParaLook& paragraph_;
  const CharLook& character_;
};

bool ContainsId(const std::vector<tagTAVID>& ids, const tagTAVID& id) {
  return std::ranges::find(ids, id) != ids.end();
}

}  // namespace

MixedAttributes FindMixedAttributes(LoadedRecords& records, Typesetter& typesetter,
                                    const Selection& selection) {
  if (selection.IsEmpty()) return {};
  Comparison comparison(typesetter, records.Text(selection.start.record), records.Locate(selection.start));
  // The walk also visits a record in which the selection ends at offset 0. The count keeps that
  // record out, so that its tag can't be reported as a difference. If the selection extends from
  // record 2 to the start of record 5, the last record is 4 and the count is 3.
  const uint32_t count =
      std::min(GetLastSelectedRecord(records, selection) - selection.start.record + 1, kMaxComparedRecords);
  uint32_t compared = 0;
  ForEachSelectedRecord(records, selection, [&](const Record& record, const SelectedPart& part) {
    comparison.Add(record, part);
    return ++compared < count;
  });
  return comparison.mixed;
}

TextLocation GetReportedLocation(LoadedRecords& records, const Selection& selection) {
  const TextLocation first = records.Locate(selection.start);
  // The start of a paragraph is handled here, so the subtraction below can't go below 0 and
  // doesn't reach into the previous paragraph.
  if (!selection.IsEmpty() || first.offset == first.paragraphStart) return first;
  return records.Locate({selection.start.record, first.offset - 1});
}

std::optional<Run> ReplaceSymbolFont(LoadedRecords& records, Typesetter& typesetter, Position caret,
                                     const Run& run) {
  const TextLocation place = records.Locate(caret);
  const Paragraph& paragraph = *place.paragraph;
  const ParaLook& paraLook = typesetter.GetParaLook(records.Text(caret.record).level, paragraph);
  const auto getLook = [&](const Run& other) -> const CharLook& {
    return typesetter.GetCharLook(paraLook, other);
  };
  const auto isText = [&](const Run& other) {
    return !desk::Font_CharacterSet(getLook(other).font.GetSpec()).isSymbol;
  };
  if (isText(run)) return std::nullopt;
  const uint32_t offset = place.offset - place.paragraphStart;
  // Between two symbols, typed text keeps the symbol font. The end mark doesn't count as a symbol,
  // so typing after a symbol at the end of a paragraph switches to a text font.
  if (offset > 0 && paragraph.text[offset] != kEndMark && !isText(*place.run) &&
      !isText(paragraph.RunAt(offset - 1)))
    return std::nullopt;

  const std::span runs(paragraph.runs), before = runs.first(paragraph.RunIndexAt(offset));
  const Run plain;
  const Run* source = &plain;
  // Searches backward from the caret first. If that fails, no run before the caret has text, so
  // the search from the start of the paragraph finds the first one at or after the caret. The last
  // resort is a run with default attributes.
  if (const auto last = std::ranges::find_if(before.rbegin(), before.rend(), isText); last != before.rend())
    source = &*last;
  else if (const auto next = std::ranges::find_if(runs, isText); next != runs.end())
    source = &*next;
  else if (!isText(plain))
    return std::nullopt;

  tagTAVCHARA font = getLook(*source).format;
  font.mask = TAVCHAR_FONT;
  CharAttributes attributes = *run.attributes;
  // Removes the run's own font, so that the look of `changed` shows which font it would inherit.
  // The source font is only set explicitly if it differs from that, so text whose inherited font
  // already fits gets no font of its own.
  attributes.local = MakeCanonical(attributes.local, ~font.mask);
  Run changed = run;
  changed.attributes = InternedValue(attributes);
  const tagTAVCHARA& inherited = getLook(changed).format;
  if (font.charSet != inherited.charSet || (GetDifferingMembers(font, inherited) & TAVCHAR_FONT)) {
    OverlayFormat(attributes.local, font);
    changed.attributes = InternedValue(attributes);
  }
  return changed;
}

TextLocation GetLinkLocation(LoadedRecords& records, const Selection& selection) {
  const TextLocation reported = GetReportedLocation(records, selection);
  // Because of this fallback, a caret directly before a link finds the link as well as a caret
  // directly after it.
  return reported.run->link ? reported : records.Locate(selection.start);
}

const Mark* FindMark(LoadedRecords& records, const Selection& selection, Mark::Kind markKind) {
  const TextLocation first = records.Locate(selection.start);
  const uint32_t offset = first.offset - first.paragraphStart;
  const Mark* last = nullptr;
  // There is no early exit, so a later match replaces an earlier one.
  for (const Mark& mark : first.paragraph->GetMarksBetween(offset, offset + 1))
    if (mark.kind == markKind) last = &mark;
  return last;
}

uint32_t GetLastSelectedRecord(LoadedRecords& records, const Selection& selection) {
  const Position start = selection.start, end = selection.end;
  if (end.offset > 0 || end.record == start.record) return end.record;
  // With 4 records, a selection from the very start to offset 0 of record 3 ends in record 3 if
  // that record has length 1, and otherwise in record 2. The subtraction can't wrap around,
  // because the end is in a later record than the start here.
  const bool isEverything =
      start == Position{} && end.record + 1 == records.Count() && records.Text(end.record).Length() == 1;
  return isEverything ? end.record : end.record - 1;
}

bool ForEachSelectedRecord(LoadedRecords& records, Selection selection,
                           const std::function<bool(const Record&, const SelectedPart&)>& visit) {
  // `visit` may change the window, so the loop uses its own copy of the selection and reads the
  // number of records again each time. After `visit` returns false, `records` isn't touched,
  // because it may no longer exist.
  for (uint32_t index = selection.start.record; index <= selection.end.record && index < records.Count();
       ++index)
    if (!visit(records.GetRecordCopy(index), selection.GetSelectedPart(index))) return false;
  return true;
}

void ForEachSelectedField(LoadedRecords& records, const Selection& selection,
                          const std::function<bool(const tagTAVID&)>& visit) {
  const bool isCaret = selection.IsEmpty();
  ForEachSelectedRecord(records, selection, [&](const Record& record, const SelectedPart& part) {
    if (isCaret) {
      // At the start of a record, there is no character before the caret, so no field can be on
      // both sides.
      if (part.from == 0) return true;
      const std::vector<tagTAVID>& before = record.Locate(part.from - 1).run->attributes->fields;
      return std::ranges::all_of(
          record.Locate(part.from).run->attributes->fields,
          [&](const tagTAVID& field) { return !ContainsId(before, field) || visit(field); });
    }
    // Remembers the fields of the previous run, so that a field is reported only where it begins.
    // Runs with the fields {A}, {A, B} and {B} report A once and B once. This starts empty for
    // each record, so a field that continues in the next record is reported again.
    InternedValue<CharAttributes> before;
    return record.ForEachRun(part.from, part.to, [&](const TextLocation& location) {
      for (const tagTAVID& field : location.run->attributes->fields)
        if (!ContainsId(before->fields, field) && !visit(field)) return false;
      before = location.run->attributes;
      return true;
    });
  });
}

}  // namespace document
