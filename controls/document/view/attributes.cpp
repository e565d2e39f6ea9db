/*
 * Finds out which attributes, links, marks and fields a selection has, and which of them are
 * mixed. FindMixedAttributes takes the start of the selection as reference, and a Comparison
 * collects in `variety` how the other runs, paragraphs and cells differ from it.
 * ForEachSelectedRecord is the common loop over the records, and ends as soon as a callback
 * returns false. An empty selection is a caret: it has no mixed attributes, and the characters
 * next to it determine what is reported.
 */
#include "controls/document/view/attributes.h"

namespace document {
namespace {

// If more records are selected, only the first ones are compared.
constexpr uint32_t kMostComparedRecords = 1000;

// Finds the attributes in which the runs, paragraphs and cells of a selection differ from the first ones.
class Comparison {
 public:
  // `character_` is derived from `paragraph_`, so `paragraph_` must remain declared before it.
  // Both are references, whose addresses are compared later.
  Comparison(Typesetter& typesetter, const Record& record, const TextLocation& first)
      : typesetter_(typesetter),
        isTagged_(record.isTagged),
        first_(first),
        paragraph_(typesetter.GetLook(record.level, *first.paragraph)),
        character_(typesetter.GetLook(paragraph_, *first.run)) {}

  void Add(const Record& record, const SelectedPart& part) {
    variety.tagged |= record.isTagged != isTagged_;
    record.ForEachRun(part.from, part.to, [&](const TextLocation& place) {
      // Skips cells outside the selected columns, but continues with the next run.
      if (part.cells && !part.cells->Contains(*place.cell)) return true;
      const ParaLook& paragraph = typesetter_.GetLook(record.level, *place.paragraph);
      // Paragraphs and cells are compared once, at their start, instead of with each run. If the
      // selection starts in the middle of a paragraph, this paragraph is the reference itself.
      if (place.offset == place.paragraphStart) AddParagraph(paragraph);
      // Both places must be in tables, because AddCell uses the cells of both.
      if (first_.table && place.table && place.offset == place.cellStart) AddCell(place);
      AddRun(*place.run, typesetter_.GetLook(paragraph, *place.run));
      return true;
    });
  }

  MixedAttributes variety;

 private:
  void AddRun(const Run& run, const CharLook& look) {
    const Run& first = *first_.run;
    variety.heading |= run.isHeading != first.isHeading;
    variety.link |= !IsSameLink(run.link, first.link);
    // The same look means the same attributes and format, which saves the detailed comparison.
    // Heading and link are part of the run, not of the look, so they're compared before this exit.
    if (&look == &character_) return;
    variety.highlighter |= run.attributes->highlighter != first.attributes->highlighter;
    variety.charStyle |= run.attributes->style != first.attributes->style;
    variety.linkStyle |= run.attributes->linkStyle != first.attributes->linkStyle;
    variety.characters |= Differences(look.format, character_.format);
  }

  void AddParagraph(const ParaLook& look) {
    if (&look == &paragraph_) return;
    // Compared separately from the format, because different styles can result in the same format.
    variety.paraStyle |= look.attributes->style != paragraph_.attributes->style;
    variety.paragraphs |= Differences(look.format, paragraph_.format);
  }

  void AddCell(const TextLocation& place) {
    variety.headerColumn |= place.cell->isHeaderColumn != first_.cell->isHeaderColumn;
    variety.headerRow |= place.cell->isHeaderRow != first_.cell->isHeaderRow;
    variety.cells |= Differences(place.table->GetEffectiveFormat(*place.cell),
                                 first_.table->GetEffectiveFormat(*first_.cell));
  }

  Typesetter& typesetter_;
  bool isTagged_;
  TextLocation first_;
  const ParaLook& paragraph_;
  const CharLook& character_;
};

bool Has(const std::vector<tagTAVID>& ids, const tagTAVID& id) {
  return std::ranges::find(ids, id) != ids.end();
}

}  // namespace

MixedAttributes FindMixedAttributes(LoadedRecords& records, Typesetter& typesetter,
                                    const Selection& selection) {
  if (selection.IsEmpty()) return {};
  Comparison comparison(typesetter, records.Text(selection.start.record), records.Locate(selection.start));
  uint32_t compared = 0;
  ForEachSelectedRecord(records, selection, [&](const Record& record, const SelectedPart& part) {
    comparison.Add(record, part);
    // Stops after the 1000th record: among 5000 selected records, a difference that first occurs
    // in the 1001st isn't reported.
    return ++compared < kMostComparedRecords;
  });
  return comparison.variety;
}

TextLocation GetReportedLocation(LoadedRecords& records, const Selection& selection) {
  const TextLocation first = records.Locate(selection.start);
  // A caret takes the attributes of the character before it: at offset 5, that's the character at
  // 4. At the start of a paragraph, this would be the end mark of the previous one, so the
  // character after the caret is used.
  if (!selection.IsEmpty() || first.offset == first.paragraphStart) return first;
  return records.Locate({selection.start.record, first.offset - 1});
}

TextLocation GetLinkLocation(LoadedRecords& records, const Selection& selection) {
  const TextLocation reported = GetReportedLocation(records, selection);
  // A caret directly before a link has no link on its left, so the character after it is tried
  // too.
  return reported.run->link ? reported : records.Locate(selection.start);
}

const Mark* FindMark(LoadedRecords& records, const Selection& selection, Mark::Kind kind) {
  const TextLocation first = records.Locate(selection.start);
  // Marks count their offsets from the start of the paragraph. If several marks of this kind are
  // at the same place, the last one wins; if there are none, the result is null.
  const uint32_t offset = first.offset - first.paragraphStart;
  const Mark* last = nullptr;
  for (const Mark& mark : first.paragraph->GetMarksBetween(offset, offset + 1))
    if (mark.kind == kind) last = &mark;
  return last;
}

// Returns false if `visit` ended the loop. The selection is a copy, so `visit` can change the
// caller's selection without affecting the loop, which also stops at the last existing record.
bool ForEachSelectedRecord(LoadedRecords& records, Selection selection,
                           const std::function<bool(const Record&, const SelectedPart&)>& visit) {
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
      if (part.from == 0) return true;
      const std::vector<tagTAVID>& before = record.Locate(part.from - 1).run->attributes->fields;
      // A caret is in a field only if the characters on both sides are: with [A, B] before and [B,
      // C] after it, only B is visited.
      return std::ranges::all_of(record.Locate(part.from).run->attributes->fields,
                                 [&](const tagTAVID& field) { return !Has(before, field) || visit(field); });
    }
    // Starts empty in each record, so a field that continues across records is visited once in
    // each. Within a record, it's visited where it begins: runs with [A], [A, B] and [A] yield A
    // and B, but [A], [] and [A] yield A twice.
    Interned<CharAttributes> before;
    return record.ForEachRun(part.from, part.to, [&](const TextLocation& place) {
      for (const tagTAVID& field : place.run->attributes->fields)
        if (!Has(before->fields, field) && !visit(field)) return false;
      before = place.run->attributes;
      return true;
    });
  });
}

}  // namespace document
