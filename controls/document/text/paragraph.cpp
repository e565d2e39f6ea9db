/*
 * Builds paragraphs so that their runs cover the text without gaps, and defines the equality on
 * which interning and the joining of runs rest. `Append` either extends the last run or starts a
 * new one, then sets its end from the text length. The lookups are binary searches, so they need
 * run ends and mark offsets in ascending order. Field lists for empty fields are worked out from
 * the marks and the text on both sides.
 */
#include "controls/document/text/paragraph.h"

#include <algorithm>
#include <cstring>

namespace document {
namespace {

// Hashes the raw bytes, in line with the `memcmp` in the equality operators. Equal values must
// have equal hashes, or the interning table would store them twice.
template <class Record>
size_t HashBytes(const Record& record) {
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(&record), sizeof record});
}

size_t CombineHash(size_t hash, const tagTAVID& id) {
  return (hash * 31 + id.serial) * 31 + id.replicaLow;
}

std::string CopyBytes(const void* bytes, uint32_t length) {
  return bytes ? std::string(static_cast<const char*>(bytes), length) : std::string();
}

// Interned attributes are compared by pointer. `hasHit` needs its own check because `IsSameLink`
// ignores it. `object` and `generated` are left out, since characters that use them never share a
// run.
bool HaveSameAttributes(const Run& a, const Run& b) {
  return a.attributes == b.attributes && a.isHeading == b.isHeading && a.isHit == b.isHit &&
         IsSameLink(a.link, b.link) && (!a.link || a.link->hasHit == b.link->hasHit);
}

bool NeedsOwnRun(char c) {
  return c == kObject || c == kGenerated;
}

}  // namespace

// The order of `fields` matters, because the first field takes precedence.
bool CharAttributes::operator==(const CharAttributes& other) const {
  return std::memcmp(&local, &other.local, sizeof local) == 0 && style == other.style &&
         highlighter == other.highlighter && linkStyle == other.linkStyle && fields == other.fields;
}

size_t CharAttributes::Hash() const {
  size_t hash = CombineHash(CombineHash(CombineHash(HashBytes(local), style), highlighter), linkStyle);
  for (const tagTAVID& field : fields) hash = CombineHash(hash, field);
  return hash;
}

bool ParaAttributes::operator==(const ParaAttributes& other) const {
  return style == other.style && std::memcmp(&local, &other.local, sizeof local) == 0;
}

size_t ParaAttributes::Hash() const {
  return CombineHash(HashBytes(local), style);
}

Link Link::FromApiStruct(const tagTAVLINKA& link) {
  // A name that fills the whole array without a terminator is cut to one character less than its
  // size.
  return {std::string(link.typeName, strnlen(link.typeName, sizeof link.typeName - 1)),
          CopyBytes(link.data, link.dataLength), CopyBytes(link.content, link.contentLength)};
}

tagTAVLINKA Link::ToApiStruct() const {
  tagTAVLINKA record{.size = sizeof record,
                     .dataLength = static_cast<uint32_t>(data.size()),
                     .data = data.data(),
                     .contentLength = static_cast<uint32_t>(content.size()),
                     .content = content.empty() ? nullptr : content.data()};
  // The array starts zeroed and its last byte is never written, so the name stays terminated.
  type.copy(record.typeName, sizeof record.typeName - 1);
  return record;
}

bool IsSameLink(const LinkPtr& a, const LinkPtr& b) {
  return a == b || (a && b && a->type == b->type && a->data == b->data && a->content == b->content);
}

// Goes through the marks in order, with `open` as the fields at the current place. If the text on
// both sides is in A, marks with the fields [A, E] and [A, F] give just these lists: E is closed
// before F begins. With [A, E, F] for the second, E stays open around F.
std::vector<std::vector<tagTAVID>> GetFieldsOfNewValues(std::span<const Mark> marks,
                                                        const CharAttributes& before,
                                                        const CharAttributes& after) {
  const auto contains = [](std::span<const tagTAVID> ids, const tagTAVID& id) {
    return std::ranges::find(ids, id) != ids.end();
  };
  std::vector<std::vector<tagTAVID>> values(marks.size());
  std::vector<tagTAVID> open = before.fields;  // the fields directly before the mark
  const Mark* last = nullptr;
  for (size_t index = 0; index < marks.size(); ++index) {
    const Mark& mark = marks[index];
    if (mark.kind != Mark::Kind::kEmptyField) continue;
    // The last item is the empty field itself, so `fields` must not be empty here.
    const std::span outer = std::span(mark.fields).first(mark.fields.size() - 1);
    // The previous empty field has ended, unless it contains this one. If the text after the marks is in the
    // same field, this is a separate value, which contains the empty field instead.
    if (last && (!contains(outer, last->id) || contains(after.fields, last->id))) {
      open.pop_back();
      last = nullptr;
    }
    // The text around the mark may have been deleted, or its fields may have changed. No field can end and
    // then continue, so only fields that are open here or that continue after the mark can contain it.
    std::vector<tagTAVID>& fields = values[index];
    for (const tagTAVID& field : open)
      if (contains(after.fields, field) || contains(outer, field)) fields.push_back(field);
    // A field that isn't open yet can begin here only if the text after the marks continues it.
    // With no fields on either side, a mark with [A, E] therefore gives [E].
    for (const tagTAVID& field : outer)
      if (contains(after.fields, field) && !contains(fields, field)) fields.push_back(field);
    // If the text on both sides is in the same field, the field isn't empty.
    if (contains(fields, mark.id)) {
      fields.clear();
      continue;
    }
    fields.push_back(mark.id);
    // `open` now ends with this empty field, which is what the `pop_back` above removes.
    open = fields;
    last = &mark;
  }
  return values;
}

// The last run is left out of the search, so an offset beyond the text gives that run. With ends 3
// and 5, offset 2 gives 0, and both 3 and 9 give 1. There must be at least one run.
size_t Paragraph::RunIndexAt(uint32_t offset) const {
  return static_cast<size_t>(std::ranges::upper_bound(runs.begin(), runs.end() - 1, offset, {}, &Run::end) -
                             runs.begin());
}

std::span<const Mark> Paragraph::GetMarksBetween(uint32_t from, uint32_t to) const {
  const auto first = std::ranges::lower_bound(marks, from, {}, &Mark::offset);
  return {first, std::ranges::lower_bound(first, marks.end(), to, {}, &Mark::offset)};
}

void Paragraph::Append(std::string_view characters, const Run& prototype) {
  if (characters.empty()) return;
  // Only the first new character is checked, so an object or generated text must be passed in a
  // call of its own.
  if (runs.empty() || NeedsOwnRun(text.back()) || NeedsOwnRun(characters.front()) ||
      !HaveSameAttributes(runs.back(), prototype)) {
    Run& run = runs.emplace_back(prototype);
    // The prototype may come from an object's run, whose object must not pass to ordinary text.
    if (characters.front() != kObject) run.object = nullptr;
    if (characters.front() != kGenerated) run.generated = 0;
  }
  text += characters;
  runs.back().end = Length();
}

void Paragraph::Append(const Paragraph& source, uint32_t from, uint32_t to) {
  // Marks go first, while `Length()` is still the place where the copy begins: copying from 5 to a
  // paragraph of length 10 moves a mark from 7 to 12. `source` must be another paragraph, because
  // `push_back` can move the marks being read.
  for (const Mark& mark : source.GetMarksBetween(from, to)) {
    marks.push_back(mark);
    marks.back().offset = Length() + (mark.offset - from);
  }
  for (size_t index = source.RunIndexAt(from); from < to; ++index) {
    const uint32_t end = std::min(source.runs[index].end, to);
    Append(std::string_view(source.text).substr(from, end - from), source.runs[index]);
    from = end;
  }
}

ParagraphPtr EmptyParagraph() {
  // Made on the first call and never freed; every caller shares it.
  static const auto* const empty = [] {
    auto paragraph = std::make_shared<Paragraph>();
    paragraph->Append({&kEndMark, 1}, Run{});
    return new ParagraphPtr(paragraph);
  }();
  return *empty;
}

}  // namespace document
