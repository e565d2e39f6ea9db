// Tests that pasting doesn't change the text around the pasted text: its levels, headings, groups, fields,
// notes, tables and record IDs.
#include "controls/document/tests/editing_test.h"

namespace document {
namespace {

// Describes one character with everything around it that pasting could change. Comparing two of
// them compares all members, and the output operator makes failures readable.
struct Character {
  std::string text;       // the character with its fields, and whether it is heading text
  std::string paragraph;  // alignment and table cell
  std::string note;
  std::string record;  // level and groups
  uint32_t recordId;

  bool operator==(const Character&) const = default;
  friend std::ostream& operator<<(std::ostream& out, const Character& character) {
    return out << character.text << " in record " << character.record << " ID " << character.recordId
               << ", paragraph " << character.paragraph << ' ' << character.note;
  }
};

class PastingTest : public EditingTest {
 protected:
  // These must match the order of the records in the constructor, where counting starts at 0.
  static constexpr uint32_t kTextBelowHeading = 3, kTable = 4;  // indexes of records

  PastingTest() {
    for (const char* level : {"Chapter", "Section"}) Sample().AddLevel(level, "");
    for (const char* group : {"One", "Two"}) Sample().AddGroup(group);
    Sample().AddField("Name", "");
    // Combines levels, groups, headings, notes, an aligned paragraph, a table and a field that
    // covers part of a paragraph, so that selections begin and end next to each of them.
    ShowRecords({"{level Chapter}{group One}{heading}Ab{/heading}", "{note N}cd",
                 "{group Two}e{p}{note M}{para align=2}fg", "{level Section}{heading}Hi{/heading}{p}jk",
                 "{table}m{c}n{/table}o{p}{field Name}qr{/field Name}s",
                 "{level Chapter}{heading}T{/heading}", "uv", "xy", "z{p}{note P}w"});
  }

  // Reads from the stored records rather than from the window. End marks become "|", so paragraph
  // and record ends are compared like other characters.
  std::vector<Character> ReadCharacters() {
    std::vector<Character> characters;
    for (const Record& record : FlushAndReadRecords()) {
      std::string attributes = std::to_string(record.level.serial);
      for (const tagTAVID& group : record.groups) attributes += " " + std::to_string(group.serial);
      for (uint32_t offset = 0; offset < record.Length(); ++offset) {
        const TextLocation place = record.Locate(offset);
        std::string text{place.Character() == kEndMark ? '|' : place.Character()};
        for (const tagTAVID& field : place.run->attributes->fields) text += std::to_string(field.serial);
        if (place.run->isHeading) text += "heading";
        const std::string cell = place.table ? " cell " + std::to_string(place.cellIndex) : "";
        characters.push_back({text, std::to_string(place.paragraph->attributes->local.alignment) + cell,
                              place.paragraph->note ? place.paragraph->note->data : "", attributes,
                              record.id.serial});
      }
    }
    return characters;
  }

  // Walks through the records in the same order as ReadCharacters, so an index means the same
  // character in both lists. The test relies on this.
  std::vector<Position> GetPositions() {
    std::vector<Position> positions;
    for (uint32_t index = 0; const Record& record : FlushAndReadRecords()) {
      for (uint32_t offset = 0; offset < record.Length(); ++offset) positions.push_back({index, offset});
      ++index;
    }
    return positions;
  }

  // The caret goes to the end, as the first pair of arguments. This hides the inherited functions
  // of the same name, which take offsets.
  void Select(Position from, Position to) {
    Document_SetSelection(window_, to.record, to.offset, from.record, from.offset);
  }
};

// Replaces ranges between all pairs of positions, or a sample of them, by copied pieces or typed
// breaks. Then it compares what stands before and after the range with the original, and undoes
// everything.
TEST_F(PastingTest, NewParagraphsAndRecordsChangeNothingAroundThem) {
  const std::vector<Character> before = ReadCharacters();
  const std::vector<Position> positions = GetPositions();
  const Texts stored = DescribeStoredRecords();
  const std::pair<Position, Position> pieces[] = {{{0, 0}, {1, 1}}, {{0, 2}, {1, 2}}, {{5, 0}, {6, 0}},
                                                  {{6, 0}, {8, 0}}, {{6, 1}, {7, 1}}, {{8, 0}, {8, 2}},
                                                  {{8, 0}, {8, 3}}, {{4, 4}, {4, 8}}, {{4, 0}, {4, 4}}};
  constexpr uint32_t kTableEnd = 4;
  // The cells "m" and "n" take two offsets each with their end marks, so offset 3 gives cell 2.
  // Zero means outside of the table.
  const auto getCell = [&](const Position& position) {
    return position.record == kTable && position.offset < kTableEnd ? 1 + position.offset / 2 : 0;
  };
  const uint32_t breaks[] = {DOCUMENT_BREAK_PARAGRAPH, DOCUMENT_BREAK_RECORD};
  // One round tries every 30th combination, and 30 or more rounds try them all.
  const uint32_t stride = std::max(30 / GetRoundCount(), 1u);
  uint32_t count = 0;
  // The numbers after the pieces stand for the breaks, which are typed instead of pasted.
  for (size_t kind = 0; kind < std::size(pieces) + std::size(breaks); ++kind) {
    const bool isTyped = kind >= std::size(pieces);
    if (!isTyped) {
      Select(pieces[kind].first, pieces[kind].second);
      ASSERT_DONE(Document_Copy(window_));
    }
    for (size_t from = 0; from < positions.size(); ++from) {
      for (size_t to = from; to < positions.size(); ++to) {
        const Position start = positions[from], end = positions[to];
        // The counter must advance for skipped ranges too, or the sample would get stuck. Ranges
        // from one cell to another are left out.
        if (++count % stride != 0 || (getCell(start) && getCell(end) && getCell(start) != getCell(end)))
          continue;
        SCOPED_TRACE(testing::Message() << "piece " << kind << " over " << start.record << ':' << start.offset
                                        << '-' << end.record << ':' << end.offset);
        Select(start, end);
        if (!isTyped) {
          ASSERT_DONE(Document_Paste(window_, 0, 1));
        } else if (Document_InsertBreak(window_, breaks[kind - std::size(pieces)]) != 0) {
          // A break may be refused only if the selection starts in a table cell.
          ASSERT_TRUE(getCell(start));
          continue;
        }
        const std::vector<Character> after = ReadCharacters();
        // If only one end of the selection is in the table, the whole table is replaced.
        const bool isInCell = getCell(start) == getCell(end);
        // Widens the range to the table's bounds. If it starts at offset 3 in the table, three
        // characters more are replaced; if it ends there, one more is.
        const size_t first = isInCell || !getCell(start) ? from : from - start.offset;
        const size_t last = isInCell || !getCell(end) ? to : to + kTableEnd - end.offset;
        for (size_t at = 0; at < first; ++at) EXPECT_EQ(after.at(at), before[at]);
        // The end of a paragraph or record doesn't count if nothing else is left.
        for (size_t at = last + (before[last].text[0] == '|'); at < before.size(); ++at) {
          // Counts from the end, since the length of the inserted text isn't known. If 30
          // characters became 33, old number 28 is now number 31.
          Character now = after.at(after.size() - (before.size() - at)), expected = before[at];
          const bool isDivided = positions[at].record == start.record;
          // The record in which the selection starts may be divided, and its second part then gets
          // a new ID.
          if (isDivided) now.recordId = expected.recordId;
          if (start == end) now.note = expected.note;  // the note stays with the first part of the paragraph
          // Text doesn't become a heading if the heading above it was replaced.
          if (end.record == kTextBelowHeading && positions[at].record == end.record && end.offset > 1 &&
              now.record == "0")
            now.record = expected.record;
          EXPECT_EQ(now, expected);
        }
        UndoAll();
        // The next range is chosen by the old positions, so undo must restore the records exactly.
        ASSERT_EQ(DescribeStoredRecords(), stored);
        // Stops at the first bad range. Later ones would start from records that may be damaged.
        if (HasFailure()) return;
      }
    }
  }
}

}  // namespace
}  // namespace document
