#include "engine/reconcile/replace_marks.h"

#include <algorithm>

#include "engine/reconcile/table_order.h"
#include "engine/reconcile/text_copy.h"

namespace engine {
namespace {

// Values of tagTAVCHARA::charSet. Some imports don't set the character set of a font, so these two values are
// treated as equal.
constexpr uint8_t kUnknownCharSet = 0, kAnsiCharSet = 1;

struct Mark {
  uint32_t token;
  STAVID id;
  size_t position;  // number of characters before the mark

  friend bool operator==(const Mark&, const Mark&) = default;
};

bool IsMark(uint32_t token) {
  return token == TXR_BOOKMARK || token == TXR_JUMPDEST;
}

// Returns the characters that a token represents in the text. Positions are measured in these characters.
std::string GetCharacters(uint32_t token, uintptr_t a, uintptr_t b) {
  switch (token) {
    case TXR_TEXT:
      return {reinterpret_cast<const char*>(a), b};
    case TXR_TAB:
      return std::string(a, '\t');
    case TXR_NEW_LINE:
    case TXR_END_PARA:
    case TXR_COLBRK:
    case TXR_ROWBRK:
    case TXR_END_TABLE:
    case TXR_HARD_SPACE:
    case TXR_PICTURE:
    case TXR_GENERATE:
      return std::string(1, static_cast<char>(token));
    default:
      return {};
  }
}

// Splits a text into its marks and `rest`. If two texts differ only in their marks, `rest` is the same.
struct MarkedText {
  explicit MarkedText(common::Bytes text) {
    TextCopy copy;
    ForEachToken(NormalizeTables(text), [&](uint32_t token, uintptr_t a, uintptr_t b) {
      const auto* id = reinterpret_cast<const STAVID*>(a);
      if (token == TXR_GROUP) {
        groups.insert(groups.end(), id, id + b);
      } else if (IsMark(token)) {
        marks.push_back({token, *id, characters.size()});
      } else if (token == TXR_CHARFORMAT) {
        tagTAVCHARA format = *reinterpret_cast<const tagTAVCHARA*>(a);
        if (format.charSet == kUnknownCharSet) format.charSet = kAnsiCharSet;
        copy.SetFormatFromToken(token, reinterpret_cast<uintptr_t>(&format), 0);
      } else if (copy.SetFormatFromToken(token, a, b)) {
        if (token != TXR_LINK || !a) return;
        StoredLink link(*reinterpret_cast<const tagTAVLINKA*>(a), reinterpret_cast<const STAVID*>(b));
        links.push_back(link);
        link.type.clear();
        link.data = {static_cast<uint8_t>(links.size())};  // otherwise, adjacent links would be joined
        copy.SetLink(std::move(link));
      } else {
        const std::string more = GetCharacters(token, a, b);
        if (more.empty())
          copy.Write(token, a, b);
        else
          copy.WriteWithFormats(token, a, b);
        characters += more;
      }
    });
    rest = copy.FinishText();
  }

  std::string characters;
  std::vector<Mark> marks;
  std::vector<STAVID> groups;
  std::vector<StoredLink> links;
  std::vector<uint8_t> rest;
};

template <class Thing>
std::vector<Thing> Subtract(std::vector<Thing> things, const std::vector<Thing>& others) {
  std::erase_if(things, [&](const Thing& thing) { return std::ranges::count(others, thing) != 0; });
  return things;
}

// Converts positions in the master's text to positions in the shadow's text. Everything between the common
// beginning and the common end of both texts counts as changed.
class PositionMap {
 public:
  PositionMap(const std::string& from, const std::string& to) : fromSize_(from.size()), toSize_(to.size()) {
    const size_t shorter = std::min(fromSize_, toSize_);
    while (same_ < shorter && from[same_] == to[same_]) ++same_;
    while (sameEnd_ < shorter - same_ && from[fromSize_ - sameEnd_ - 1] == to[toSize_ - sameEnd_ - 1])
      ++sameEnd_;
  }
  size_t operator()(size_t position) const {
    if (position <= same_) return position;
    return position + sameEnd_ >= fromSize_ ? toSize_ - (fromSize_ - position) : same_;
  }

 private:
  const size_t fromSize_, toSize_;
  size_t same_ = 0, sameEnd_ = 0;
};

// Finds the link in the master's new text that corresponds to a link in its old text.
class LinkMap {
 public:
  LinkMap(std::vector<StoredLink> old, std::vector<StoredLink> now)
      : old_(std::move(old)), now_(std::move(now)), isUsed_(old_.size()) {}

  // Returns null if the link was added by the reader. One of the master's two texts may have more links than
  // the other, because it ends with links that contain no characters. These additional links are ignored.
  const StoredLink* Find(const StoredLink& link) {
    const StoredLink* found = nullptr;
    for (size_t i = 0; i < std::min(old_.size(), now_.size()); ++i) {
      if (old_[i].type != link.type || old_[i].data != link.data) continue;
      found = &now_[i];
      if (!isUsed_[i]) {
        isUsed_[i] = true;
        break;
      }
    }
    return found;
  }

 private:
  const std::vector<StoredLink> old_, now_;
  std::vector<bool> isUsed_;
};

}  // namespace

std::optional<std::vector<uint8_t>> ReplaceMasterMarks(common::Bytes shadowText, common::Bytes oldMasterText,
                                                       common::Bytes newMasterText) {
  const MarkedText before(oldMasterText), after(newMasterText);
  if (before.rest != after.rest) return {};

  const MarkedText shadow(shadowText);
  const PositionMap position(before.characters, shadow.characters);
  const std::vector<Mark> removed = Subtract(before.marks, after.marks);
  std::vector<Mark> added = Subtract(after.marks, before.marks);
  for (Mark& mark : added) mark.position = position(mark.position);
  std::ranges::stable_sort(added, {}, &Mark::position);
  LinkMap links(before.links, after.links);

  TextCopy copy;
  std::vector<STAVID> groups = Subtract(shadow.groups, Subtract(before.groups, after.groups));
  for (const STAVID& group : Subtract(after.groups, before.groups))
    if (!std::ranges::count(groups, group)) groups.push_back(group);
  if (!groups.empty()) copy.Write(TXR_GROUP, reinterpret_cast<uintptr_t>(groups.data()), groups.size());

  size_t at = 0;  // number of characters that have been written
  auto next = added.begin();
  const auto writeMarks = [&](size_t before) {
    for (; next != added.end() && next->position < before; ++next)
      copy.Write(next->token, reinterpret_cast<uintptr_t>(&next->id));
  };
  ForEachToken(shadowText, [&](uint32_t token, uintptr_t a, uintptr_t b) {
    if (token == TXR_GROUP) return;
    if (IsMark(token)) {
      const auto isSame = [&](const Mark& mark) {
        return mark.token == token && mark.id == *reinterpret_cast<const STAVID*>(a);
      };
      if (std::ranges::none_of(removed, isSame)) copy.Write(token, a, b);
      return;
    }
    if (copy.SetFormatFromToken(token, a, b)) {
      if (token != TXR_LINK || !a) return;
      StoredLink link(*reinterpret_cast<const tagTAVLINKA*>(a), reinterpret_cast<const STAVID*>(b));
      if (const StoredLink* newer = links.Find(link)) {
        link.type = newer->type;
        link.data = newer->data;
      }
      copy.SetLink(std::move(link));
      return;
    }
    const size_t count = GetCharacters(token, a, b).size();
    if (count == 0) return copy.Write(token, a, b);
    for (size_t done = 0; done < count;) {
      writeMarks(at + 1);
      const size_t end = next == added.end() ? count : std::min(count, next->position - at + done);
      const size_t length = end - done;
      if (token == TXR_TEXT)
        copy.WriteWithFormats(token, a + done, length);
      else if (token == TXR_TAB)
        copy.WriteWithFormats(token, length);
      else
        copy.WriteWithFormats(token, a, b);
      at += length;
      done = end;
    }
  });
  writeMarks(SIZE_MAX);
  return copy.FinishText();
}

}  // namespace engine
