/*
 * Turns records into strings by visiting their paragraphs in order. The short form keeps only the
 * characters, while the full form is collected by Description, whose helpers all write to one
 * shared stream, so the order of the calls is the order of the text. Formats are reduced to
 * checksums from std::hash, which is only guaranteed to be stable within one run of a program, so
 * compare descriptions made in the same run and don't store them.
 */
#include "controls/document/testing/record_description.h"

#include <sstream>

namespace document {
namespace {

char Visible(char c) {
  // The position in this list selects the replacement in the string below, so both must keep the
  // same order. For example, kHardSpace is at position 3 and becomes "~".
  const size_t control = std::string{kEndMark, kTab, kLineBreak, kHardSpace, kObject, kGenerated}.find(c);
  return control == std::string::npos ? c : "|>/~@#"[control];
}

class Description {
 public:
  explicit Description(const Record& record) {
    for (const tagTAVID& group : record.groups) Id("group", group);
    Id("level", record.level);
    if (record.hasPageBreak) out_ << "{pagebreak}";
    record.ForEachParagraph(0, record.Length(), [this](const TextLocation& place) {
      // A cell with several paragraphs is described once, before its first one.
      if (place.table && place.offset == place.cellStart) AddCell(place);
      AddParagraph(*place.paragraph);
      return true;
    });
  }

  std::string Text() const { return out_.str(); }

 private:
  void Id(const char* what, const tagTAVID& id) {
    if (!IsNone(id)) out_ << '{' << what << ' ' << id.serial << '}';
  }

  template <class Bytes>
  static size_t Checksum(const Bytes& bytes) {
    // Hashes the raw bytes of the structure, so fields that are not covered by the mask count too.
    // The remainder keeps the number below 100000.
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(&bytes), sizeof bytes}) % 100000;
  }

  template <class Format>
  void AddFormat(const char* what, const Format& format) {
    // A format with an empty mask is left out. The checksum is also written in hexadecimal, so
    // 48879 appears as "beef". std::hex stays in force until std::dec, without which later serial
    // numbers would be hexadecimal too.
    if (format.mask)
      out_ << '{' << what << ' ' << std::hex << format.mask << ':' << Checksum(format) << std::dec << '}';
  }

  void AddLink(const char* what, const LinkPtr& link) {
    if (link) out_ << '{' << what << ' ' << link->type << ' ' << link->data << ' ' << link->content << '}';
  }

  void AddCell(const TextLocation& place) {
    const Cell& cell = *place.cell;
    out_ << "{cell " << cell.row << ',' << cell.column << ' ' << cell.rows << 'x' << cell.columns
         << (cell.isHeaderRow ? " header-row" : "") << (cell.isHeaderColumn ? " header-column" : "") << '}';
    AddFormat("cell", cell.local);
    // The table's own format is written once, with its first cell.
    if (place.cellIndex == 0) AddFormat("table", place.table->Format());
    out_ << '\n';
  }

  // Returns the attributes as one string, so that a new run is only marked if the described attributes
  // differ.
  std::string Attributes(const Run& run) {
    std::ostringstream outer;
    // The helpers write to `out_`, so it is exchanged for an empty stream while they run. The
    // second swap restores the text so far and leaves the attributes in `outer`.
    out_.swap(outer);
    AddFormat("char", run.attributes->local);
    Id("style", run.attributes->style);
    Id("highlighter", run.attributes->highlighter);
    Id("linkstyle", run.attributes->linkStyle);
    std::vector<tagTAVID> fields = run.attributes->fields;
    // Sorts a copy, so that the same fields in a different order give the same description.
    std::ranges::sort(fields);
    for (const tagTAVID& field : fields) Id("field", field);
    AddLink("link", run.link);
    if (run.isHeading) out_ << "{heading}";
    out_.swap(outer);
    return outer.str();
  }

  void AddParagraph(const Paragraph& paragraph) {
    // Indexed by the kind of the mark, so the order must match that enumeration.
    static constexpr const char* kMarks[] = {"dest", "bookmark", "comment", "script",
                                             "prox", "sentence", "empty"};
    Id("parastyle", paragraph.attributes->style);
    AddFormat("para", paragraph.attributes->local);
    AddLink("note", paragraph.note);
    std::string last;
    for (uint32_t offset = 0; offset < paragraph.Length(); ++offset) {
      const Run& run = paragraph.RunAt(offset);
      // `last` starts empty, so plain text at the start gets no marker, but a return to plain text
      // after a formatted run is written as "<>".
      if (const std::string now = Attributes(run); now != last) out_ << '<' << (last = now) << '>';
      // Asks for the marks of one position at a time, which places each mark directly before its
      // character.
      for (const Mark& mark : paragraph.GetMarksBetween(offset, offset + 1)) {
        out_ << '{' << kMarks[static_cast<int>(mark.kind)];
        if (!IsNone(mark.id)) out_ << ' ' << mark.id.serial;
        out_ << (mark.data.empty() ? "" : " ") << mark.data << '}';
      }
      out_ << Visible(paragraph.text[offset]);
      if (run.object) out_ << run.object->id.serial << ':' << Checksum(run.object->picture);
      if (run.generated) out_ << int{run.generated};
    }
    out_ << '\n';
  }

  std::ostringstream out_;
};

}  // namespace

std::string DescribeText(const Record& record) {
  std::string text;
  record.ForEachParagraph(0, record.Length(), [&](const TextLocation& place) {
    if (place.table && place.offset == place.blockStart) text += '[';
    for (const char c : place.paragraph->text) text += Visible(c);
    // The last paragraph of a cell has already added its end mark, which is replaced here. Cells
    // with the paragraphs "a", "b" and "c", the first two in one cell, give "[a|b;c]".
    if (place.table && place.ParagraphEnd() == place.CellEnd())
      text.back() = place.CellEnd() == place.TableEnd() ? ']' : ';';
    return true;
  });
  return text;
}

std::string DescribeRecord(const Record& record) {
  return Description(record).Text();
}

// In a grid of 2 x 2 positions whose first cell covers both rows, the result is "ab/ac". Letters
// run out after 26 cells, and the characters after "z" follow.
std::string DescribeGrid(const Table& table) {
  std::string grid;
  for (uint32_t row = 0; row < table.Rows(); ++row) {
    if (row > 0) grid += '/';
    for (uint32_t column = 0; column < table.Columns(); ++column)
      grid += static_cast<char>('a' + table.CellIndexAt(row, column));
  }
  return grid;
}

}  // namespace document
