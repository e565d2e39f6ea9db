// What a record becomes for printing. Records are values, so the window's own stay as they are.
#pragma once

#include <optional>

#include "controls/document.h"
#include "controls/document/layout/typesetter.h"
#include "controls/document/text/record.h"

namespace document {

// The text from `from` up to `to`. A table that it reaches into stays whole.
Record GetPrintedPart(const Record& record, uint32_t from, uint32_t to);

// Puts the headings above a record before it, when they are others than those of the record before.
class HeadingPaths {
 public:
  HeadingPaths(tagTAVPAGE* page, const tagDOCUMENTPRINTOPTIONS& options);
  Record AddHeadingPath(Record record);

 private:
  tagTAVPAGE* page_;
  tagTAVCHARA format_;
  std::string last_;
};

// Numbers notes and popups in the text, and keeps them for the list behind it. Those of text that is not
// printed are left out.
class NoteList {
 public:
  // The typesetter is the paper's.
  NoteList(const tagDOCUMENTPRINTOPTIONS& options, Typesetter& typesetter)
      : takesNotes_(options.notes), takesPopups_(options.popups), typesetter_(typesetter) {}

  Record AddNoteNumbers(Record record);

  size_t Count() const { return entries_.size(); }
  static Record MakeTitle();
  // With its heading. Text that can't be read shows why. The infobase may be null.
  Record MakeEntry(size_t index, tagTAV* infobase) const;

 private:
  struct NoteEntry {
    LinkPtr link;
    bool isNote;
  };

  ParagraphPtr AddNoteNumbers(const tagTAVID& level, const Paragraph& source, const LinkPtr& following);
  void AppendNumber(const NoteEntry& entry, const Run& prototype, Paragraph* paragraph);

  bool takesNotes_;
  bool takesPopups_;
  Typesetter& typesetter_;
  std::vector<NoteEntry> entries_;
  std::optional<Run> shownLink_;  // the last part of the present link that is printed
};

}  // namespace document
