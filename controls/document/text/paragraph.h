// A paragraph consists of its text in a single string, runs of characters that look the same, and marks
// between characters, such as bookmarks.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "controls/document/text/format_merging_and_comparison.h"
#include "controls/document/text/interned_value.h"

namespace document {

// Control characters in the text of a paragraph.
constexpr char kTab = 9;
constexpr char kLineBreak = 11;
constexpr char kEndMark = 14;    // ends every paragraph, cell and record
constexpr char kObject = 16;     // a picture or other object; see Run::object
constexpr char kGenerated = 17;  // generated text, such as the page number; see Run::generated
constexpr char kHardSpace = 31;

constexpr bool IsControl(char c) {
  return static_cast<uint8_t>(c) < ' ';
}

// The character formats and styles that the text itself specifies, in addition to what it inherits from its
// level or paragraph style. `local` must be a result of `MakeCanonical`, because it is compared byte by byte.
struct CharAttributes {
  tagTAVCHARA local = EmptyFormat<tagTAVCHARA>();
  tagTAVID style{};
  tagTAVID highlighter{};
  tagTAVID linkStyle{};
  std::vector<tagTAVID> fields;  // if several fields set the same format, the first field takes precedence

  bool operator==(const CharAttributes& other) const;
  size_t Hash() const;
};

// The paragraph format and style that the text itself specifies. `local` must also be a result of
// `MakeCanonical`.
struct ParaAttributes {
  tagTAVPARA local = EmptyFormat<tagTAVPARA>();
  tagTAVID style{};

  bool operator==(const ParaAttributes& other) const;
  size_t Hash() const;
};

// A link in the text, or a note that belongs to a paragraph.
struct Link {
  std::string type;
  std::string data;
  std::string content;  // text of a popup or note, in the stored format of records
  bool hasHit = false;  // `content` contains a search hit

  static Link FromApiStruct(const tagTAVLINKA& link);
  // Converts the link to the structure that the manager's API uses. This structure points to the strings in
  // this object.
  tagTAVLINKA ToApiStruct() const;
};
using LinkPtr = std::shared_ptr<const Link>;

// Reports whether both links have the same type, data and content, or both are null.
bool IsSameLink(const LinkPtr& a, const LinkPtr& b);

struct Object {
  tagTAVID id;
  tagTAVXPICTURE picture;
};
using ObjectPtr = std::shared_ptr<const Object>;

// Consecutive characters for which all members below are the same. An object or generated text always has its
// own run.
struct Run {
  uint32_t end = 0;  // offset in the paragraph; a run starts where the previous run ends
  InternedValue<CharAttributes> attributes;
  LinkPtr link;
  ObjectPtr object;
  uint8_t generated = 0;
  bool isHeading = false;
  bool isHit = false;
};

// An invisible mark, such as a bookmark, before the character at `offset`. Marks with the same offset keep
// their order.
struct Mark {
  enum class Kind : uint8_t {
    kDestination,
    kBookmark,
    kComment,
    kScript,
    kParagraphProximity,
    kSentenceProximity,
    kEmptyField  // a field without text, whose value the user can still enter here
  };

  uint32_t offset = 0;
  Kind kind = Kind::kDestination;
  tagTAVID id{};                 // only for destinations, bookmarks and empty fields
  std::string data;              // only for comments and scripts
  std::vector<tagTAVID> fields;  // only for empty fields: those that contain the field, and the field itself
};

// Returns for each mark at a position the fields of text that is entered there. The last one is the empty
// field itself. For other marks, the list is empty. `before` and `after` are the attributes of the characters
// around the marks.
std::vector<std::vector<tagTAVID>> GetFieldsOfNewValues(std::span<const Mark> marks,
                                                        const CharAttributes& before,
                                                        const CharAttributes& after);

// Use the `Append` functions to build a paragraph. Once it is shared, it must not be changed. A complete
// paragraph ends with kEndMark.
struct Paragraph {
  std::string text;
  std::vector<Run> runs;
  std::vector<Mark> marks;  // sorted by offset
  InternedValue<ParaAttributes> attributes;
  LinkPtr note;

  uint32_t Length() const { return static_cast<uint32_t>(text.size()); }
  size_t RunIndexAt(uint32_t offset) const;
  const Run& RunAt(uint32_t offset) const { return runs[RunIndexAt(offset)]; }
  uint32_t RunStart(size_t index) const { return index == 0 ? 0 : runs[index - 1].end; }
  // Returns the marks with offsets in [from, to).
  std::span<const Mark> GetMarksBetween(uint32_t from, uint32_t to) const;

  // Appends characters with the attributes of `prototype`, whose `end` is ignored. The last run is extended
  // if it has the same attributes.
  void Append(std::string_view characters, const Run& prototype);
  // Appends the characters [from, to) of another paragraph, with their runs and marks.
  void Append(const Paragraph& source, uint32_t from, uint32_t to);
};
using ParagraphPtr = std::shared_ptr<const Paragraph>;

inline uint32_t GetLength(const ParagraphPtr& paragraph) {
  return paragraph->Length();
}

// Returns a paragraph that consists only of an end mark without any attributes.
ParagraphPtr EmptyParagraph();

}  // namespace document
