// A paragraph: one string, the runs that say how it looks, and the marks that stand between its characters.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "controls/document/text/formats.h"
#include "controls/document/text/interned.h"

namespace document {

// The characters below the blank.
constexpr char kTab = 9;
constexpr char kLineBreak = 11;
constexpr char kEndMark = 14;  // of every paragraph; whether it ends a cell or a record too, its place tells
constexpr char kObject = 16;   // its run has the object
constexpr char kGenerated = 17;  // its run has the kind of text
constexpr char kHardSpace = 31;

constexpr bool IsControl(char c) {
  return static_cast<uint8_t>(c) < ' ';
}

// What text says itself about its characters. `local` is canonical (formats.h).
struct CharAttributes {
  tagTAVCHARA local = EmptyFormat<tagTAVCHARA>();
  tagTAVID style{};
  tagTAVID highlighter{};
  tagTAVID linkStyle{};
  std::vector<tagTAVID> fields;  // the first one's format wins

  bool operator==(const CharAttributes& other) const;
  size_t Hash() const;
};

// The same for a paragraph.
struct ParaAttributes {
  tagTAVPARA local = EmptyFormat<tagTAVPARA>();
  tagTAVID style{};

  bool operator==(const ParaAttributes& other) const;
  size_t Hash() const;
};

// A link or a note.
struct Link {
  std::string type;
  std::string data;
  std::string content;  // stored text that opens in place
  bool hasHit = false;  // in that text

  static Link From(const tagTAVLINKA& record);
  // It points into this link.
  tagTAVLINKA ToRecord() const;
};
using LinkPtr = std::shared_ptr<const Link>;

// Both none, or the same type, data and content.
bool IsSameLink(const LinkPtr& a, const LinkPtr& b);

struct Object {
  tagTAVID id;
  tagTAVXPICTURE picture;
};
using ObjectPtr = std::shared_ptr<const Object>;

// Characters that are alike in everything. An object or a generated field is a run of its own.
struct Run {
  uint32_t end = 0;  // in the paragraph; it begins where the one before ends
  Interned<CharAttributes> attributes;
  LinkPtr link;
  ObjectPtr object;
  uint8_t generated = 0;
  bool isHeading = false;
  bool isHit = false;
};

// Stands before the character at its offset, behind the marks before it in the list.
struct Mark {
  enum class Kind : uint8_t {
    kDestination,
    kBookmark,
    kComment,
    kScript,
    kParagraphProximity,
    kSentenceProximity
  };

  uint32_t offset = 0;
  Kind kind = Kind::kDestination;
  tagTAVID id{};     // of a destination or a bookmark
  std::string data;  // of a comment or a script
};

// Filled with the Append functions, and never changed once it is shared. A whole one ends with kEndMark.
struct Paragraph {
  std::string text;
  std::vector<Run> runs;
  std::vector<Mark> marks;  // by offset
  Interned<ParaAttributes> attributes;
  LinkPtr note;

  uint32_t Length() const { return static_cast<uint32_t>(text.size()); }
  size_t RunIndexAt(uint32_t offset) const;
  const Run& RunAt(uint32_t offset) const { return runs[RunIndexAt(offset)]; }
  uint32_t RunStart(size_t index) const { return index == 0 ? 0 : runs[index - 1].end; }
  // Those before the characters from `from` up to `to`.
  std::span<const Mark> GetMarksBetween(uint32_t from, uint32_t to) const;

  // Characters like those of `like`, whose end is not looked at. They join the last run when it is alike.
  void Append(std::string_view characters, const Run& prototype);
  // Characters of another paragraph, with their runs and marks.
  void Append(const Paragraph& source, uint32_t from, uint32_t to);
};
using ParagraphPtr = std::shared_ptr<const Paragraph>;

inline uint32_t LengthOf(const ParagraphPtr& paragraph) {
  return paragraph->Length();
}

// Only an end mark, without any attributes.
ParagraphPtr EmptyParagraph();

}  // namespace document
