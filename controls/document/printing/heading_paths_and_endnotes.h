// Changes the text of records for printing. The records in the window aren't affected, because these
// functions return copies.
#pragma once

#include <optional>

#include "controls/document.h"
#include "controls/document/layout/typesetter.h"
#include "controls/document/text/formatted_record_text.h"

namespace document {

// Adds the headings above a record as a line before its text. If the previous record had the same headings,
// they aren't repeated.
class HeadingPaths {
 public:
  HeadingPaths(tagTAVPAGE* page, const tagDOCUMENTPRINTOPTIONS& options);
  Record AddHeadingPath(Record record);

 private:
  tagTAVPAGE* page_;
  tagTAVCHARA format_;
  std::string last_;
};

// Inserts numbers for notes and popups into the text, and collects them for the list that is printed after
// the text. Notes and popups in hidden text are left out.
class NoteList {
 public:
  // `typesetter` must be the one for the printer.
  NoteList(const tagDOCUMENTPRINTOPTIONS& options, Typesetter& typesetter)
      : takesNotes_(options.notes), takesPopups_(options.popups), typesetter_(typesetter) {}

  Record AddNoteNumbers(Record record);

  size_t Count() const { return entries_.size(); }
  static Record MakeTitle();
  // Returns the text of a note or popup with a heading. If the text can't be read, returns the error message
  // instead. `infobase` may be null.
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
  std::optional<Run> shownLink_;  // last visible run of the link that is being processed
};

}  // namespace document
