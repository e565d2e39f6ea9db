#include "engine/retrieval/search_hit_highlighting.h"

#include <algorithm>

namespace retrieval {
namespace {

using common::Bytes;
using common::CWriteSIF;
using common::RecordTextIterator;
using common::SifItem;

// Determines which characters are inside certain spans, while a text is read from start to end.
template <class Span>
class SpanWalk {
 public:
  explicit SpanWalk(const std::vector<Span>& spans) : spans_(spans) {}

  // Reports whether the character at `position` is inside a span. Positions must not decrease from call to
  // call.
  bool Contains(uint32_t position) {
    while (next_ < spans_.size() && spans_[next_].end <= position) ++next_;
    return next_ < spans_.size() && spans_[next_].start <= position;
  }
  // Returns the number of characters from `position` to the next place where a span begins or ends.
  uint32_t RunFrom(uint32_t position) {
    const bool isInside = Contains(position);
    if (next_ == spans_.size()) return UINT32_MAX;
    return (isInside ? spans_[next_].end : spans_[next_].start) - position;
  }

 private:
  const std::vector<Span>& spans_;
  size_t next_ = 0;
};

// Writes text and marks the hits in it.
class MarkedText {
 public:
  MarkedText(const CHitMap& hits, CWriteSIF& out) : hits_(hits.GetHits()), out_(out) {}

  void Write(Bytes text, uint32_t position) {
    while (!text.empty()) {
      if (hits_.Contains(position) != isMarked_) Toggle();
      const size_t count = std::min<size_t>(text.size(), hits_.RunFrom(position));
      out_.WriteBlock(text.first(count));
      text = text.subspan(count);
      position += static_cast<uint32_t>(count);
    }
  }
  // Ends the current hit, unless `position` is still inside it. Must be called before a code is written at
  // `position`.
  void EndHitAt(uint32_t position) {
    if (isMarked_ && !hits_.Contains(position)) Toggle();
  }
  void EndHit() {
    if (isMarked_) Toggle();
  }

 private:
  void Toggle() {
    isMarked_ = !isMarked_;
    out_.WriteChar(common::kSifHit);
  }

  SpanWalk<CHitMap::Hit> hits_;
  CWriteSIF& out_;
  bool isMarked_ = false;
};

bool CountsAsCharacter(uint8_t code) {
  return code <= common::kSifHardSpace || code == common::kSifBlock;
}

// Writes only certain parts of a text, without formats. Text is written only between Begin and End.
class PartialText {
 public:
  PartialText(const CHitMap& hits, CWriteSIF& out) : marked_(hits, out), out_(out) {}

  bool IsWriting() const { return isWriting_; }
  void Begin() { isWriting_ = true; }
  void End() {
    if (!isWriting_) return;
    marked_.EndHit();
    out_.WriteChar(common::kSifPieceEnd);
    isWriting_ = false;
    hasPiece_ = true;
  }
  void EndHit() { marked_.EndHit(); }
  void Finish() {
    End();
    if (!hasPiece_) out_.WriteChar(common::kSifPieceEnd);
  }

  // Handles a code in the text. Paragraph and sentence marks are copied. Breaks, tabs, objects and tables
  // become blanks. All other codes are left out.
  void HandleCode(const SifItem& item, uint32_t position) {
    if (!isWriting_) return;
    marked_.EndHitAt(position);
    const bool isMark =
        item.code == common::kSifParagraphProximity || item.code == common::kSifSentenceProximity;
    const bool isBlank = item.code <= common::kSifHardSpace || item.code == common::kSifSpecial ||
                         (item.code == common::kSifTable && item.kind == 0);
    if (isMark) {
      out_.WriteChar(item.code);
    } else if (isBlank && item.code != common::kSifHeading) {
      out_.WriteChar(' ');
    }
  }
  void Write(Bytes text, uint32_t position) {
    if (isWriting_) marked_.Write(text, position);
  }

 private:
  MarkedText marked_;
  CWriteSIF& out_;
  bool isWriting_ = false;
  bool hasPiece_ = false;
};

enum class PopupTexts { kLeftOut, kIncluded };

// Calls `take` for each item of the text with its character position. The contents of links and notes come
// after the text, and are left out unless `popupTexts` is kIncluded.
template <class Take>
void WalkText(Bytes text, Take&& take, PopupTexts popupTexts = PopupTexts::kLeftOut) {
  uint32_t position = 0;
  RecordTextIterator walk(text);
  for (SifItem item; walk.Next(item);) {
    if (item.code == common::kSifBlock && popupTexts == PopupTexts::kLeftOut) return;
    take(item, position);
    position += item.code == common::kSifText ? static_cast<uint32_t>(item.content.size())
                                              : CountsAsCharacter(item.code);
  }
}

}  // namespace

void CopyTextWithHits(Bytes text, const CHitMap& hits, CWriteSIF& out) {
  MarkedText marked(hits, out);
  uint32_t position = 0;
  bool isInBlocks = false;
  RecordTextIterator walk(text);
  for (SifItem item; walk.Next(item);) {
    if (item.code == common::kSifText) {
      marked.Write(item.content, position);
      position += static_cast<uint32_t>(item.content.size());
      continue;
    }
    marked.EndHitAt(position);
    position += CountsAsCharacter(item.code);
    if (item.code == common::kSifBlock && !isInBlocks) {
      out.WriteChar(common::kSifPieceEnd);
      isInBlocks = true;
    }
    if (item.code == common::kSifBlock && item.kind == 0 && item.content.size() >= 4) {
      // The hit marks make the block longer than its header says. 0xFFFF in the header means that the reader
      // has to search for the end of the block.
      std::vector<uint8_t> begin(item.stored.begin(), item.stored.end());
      std::fill_n(begin.end() - item.content.size() + 2, 2, 0xFF);
      out.WriteBlock(begin);
    } else {
      out.WriteBlock(item.stored);
    }
  }
  marked.EndHit();
  if (!isInBlocks) out.WriteChar(common::kSifPieceEnd);
}

void CopyHeadingWithHits(Bytes text, const CHitMap& hits, CWriteSIF& out) {
  PartialText part(hits, out);
  bool isDone = false;
  WalkText(text, [&](const SifItem& item, uint32_t position) {
    if (item.code == common::kSifText) return part.Write(item.content, position);
    if (item.code != common::kSifHeading || isDone) return part.HandleCode(item, position);
    part.EndHit();
    out.WriteChar(common::kSifHeading);
    if (part.IsWriting()) {
      isDone = true;
      part.End();
    } else {
      part.Begin();
    }
  });
  part.Finish();
}

void CopyFieldWithHits(Bytes text, const STAVID& field, const CHitMap& hits, CWriteSIF& out) {
  PartialText part(hits, out);
  uint32_t depth = 0;
  WalkText(text, [&](const SifItem& item, uint32_t position) {
    if (item.code == common::kSifText) return part.Write(item.content, position);
    const bool isField = item.code == common::kSifField && item.kind <= 1;
    const std::vector<STAVID> ids = isField ? common::ReadIds(item.content) : std::vector<STAVID>();
    if (ids.empty() || ids[0] != field) return part.HandleCode(item, position);
    if (item.kind == 0) {
      ++depth;
      part.Begin();
      out.WriteBlock(item.stored);
    } else if (depth > 0) {
      part.EndHit();
      out.WriteBlock(item.stored);
      if (--depth == 0) part.End();
    }
  });
  part.Finish();
}

void CopyKeyWordsWithHits(Bytes text, const std::vector<TextSpan>& keyWordSpans, const CHitMap& hits,
                          CWriteSIF& out) {
  PartialText part(hits, out);
  SpanWalk window(keyWordSpans);
  const auto turnTo = [&](bool isInside) {
    if (part.IsWriting() == isInside) return;
    part.EndHit();
    out.WriteChar(common::kSifKeyWords);
    if (isInside) {
      part.Begin();
    } else {
      part.End();
    }
  };
  const auto take = [&](const SifItem& item, uint32_t position) {
    if (item.code != common::kSifText) {
      if (!window.Contains(position)) turnTo(false);
      return part.HandleCode(item, position);
    }
    for (Bytes rest = item.content; !rest.empty();) {
      turnTo(window.Contains(position));
      const size_t count = std::min<size_t>(rest.size(), window.RunFrom(position));
      part.Write(rest.first(count), position);
      rest = rest.subspan(count);
      position += static_cast<uint32_t>(count);
    }
  };
  WalkText(text, take, PopupTexts::kIncluded);
  turnTo(false);
  part.Finish();
}

}  // namespace retrieval
