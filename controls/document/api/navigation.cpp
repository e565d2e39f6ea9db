// Exported functions that move the caret.
#include <functional>

#include "controls/document/api/exception_safe_api_wrappers.h"
#include "controls/document/view/strings.enu.h"

using namespace document;

namespace {

// Calls `motion` with the view and the arguments, and then updates the window.
template <class Motion, class... Arguments>
int32_t Move(ZWND window, Motion motion, Arguments... arguments) {
  // The lambda takes the view, so `Apply` passes it the view and not the window. The result of
  // `motion` is dropped: a motion that finds nowhere to go still returns 0 to the host, unless it
  // throws.
  return UpdateView(window, [&](DocumentViewModel& view) { motion(view, arguments...); });
}

int32_t StepCharacters(ZWND window, MoveDirection direction, uint32_t count, bool extend) {
  return UpdateView(window, [&](DocumentViewModel& view) {
    // Unlike `Move`, this tells the host when the motion reports failure, by way of
    // ZRCTRL_NO_DATA.
    if (!MoveByCharacters(view, direction, count, extend)) controls::Fail(ZRCTRL_NO_DATA, msg::kTextEndsHere);
  });
}

int32_t GoToHit(ZWND window, const std::function<std::optional<LinkOccurrence>(DocumentViewModel&)>& go,
                MoveDirection direction) {
  // Uses `CallDocument` and updates the view itself, because the hit must be reported after the
  // update has ended and not as part of it.
  return CallDocument(window, [&](DocumentWindow& document) {
    // Declared outside the update, so that the hit found there is still available afterwards.
    std::optional<LinkOccurrence> link;
    document.UpdateView([&] { link = go(document.GetView()); });
    // Without a hit, nothing is reported and the host still gets 0.
    if (link) document.ReportHitInPopupText(*link, direction);
  });
}

// For the search functions that take a direction. The direction serves twice: it steers the
// search, and it is passed on when the hit is reported.
int32_t GoToHit(ZWND window, std::optional<LinkOccurrence> (*go)(DocumentViewModel&, MoveDirection),
                MoveDirection direction) {
  // The lambda captures variables, so it cannot convert to a function pointer. The call therefore
  // goes to the overload above and not back to this one.
  return GoToHit(
      window, [&](DocumentViewModel& view) { return go(view, direction); }, direction);
}

// Looking for a link may pass through many records, so this command reports progress, which the
// plain motions do not.
int32_t GoToLink(ZWND window, MoveDirection direction) {
  return UpdateView(window, [direction](DocumentWindow& document) {
    DocumentViewModel& view = document.GetView();
    CommandProgress& work = document.GetEditor().GetProgress();
    // Keeps the command open for progress reports until the lambda ends, also when the search
    // throws.
    const CommandProgress::CommandScope scope(work);
    // Read before the search moves the caret, since the amount of work depends on where it starts.
    const uint32_t record = view.GetSelection().caret.record;
    work.BeginWork(DOCUMENT_WORK_SEEKING);
    // The estimate is the number of records that the search may have to visit. With the caret in
    // record 4 of 10, going back gives 4 steps (records 0 to 3), and going forward gives 6
    // (records 4 to 9, including the caret's own).
    work.AddExpectedSteps(direction == MoveDirection::kBack ? record : view.Records().Count() - record);
    // The callback lets the search advance the progress while it runs.
    MoveToNextLink(view, direction, [&] { work.BeginStep(); });
  });
}

}  // namespace

int32_t Document_CharLeft(ZWND window, uint32_t count, int32_t extend) {
  // `kBack` stands for left and `kForward` for right. Any nonzero `extend` extends the selection.
  return StepCharacters(window, MoveDirection::kBack, count, extend);
}

int32_t Document_CharRight(ZWND window, uint32_t count, int32_t extend) {
  return StepCharacters(window, MoveDirection::kForward, count, extend);
}

int32_t Document_LineUp(ZWND window, uint32_t count, int32_t extend) {
  // Up and down share `MoveByLines`; only the direction differs. `count` is passed on unchanged.
  return Move(window, MoveByLines, MoveDirection::kBack, count, extend);
}

int32_t Document_LineDown(ZWND window, uint32_t count, int32_t extend) {
  return Move(window, MoveByLines, MoveDirection::kForward, count, extend);
}

int32_t Document_WordLeft(ZWND window, int32_t extend) {
  return Move(window, MoveByWord, MoveDirection::kBack, extend);
}

int32_t Document_WordRight(ZWND window, int32_t extend) {
  return Move(window, MoveByWord, MoveDirection::kForward, extend);
}

int32_t Document_CellLeft(ZWND window, int32_t extend) {
  return Move(window, MoveByCell, MoveDirection::kBack, extend);
}

int32_t Document_CellRight(ZWND window, int32_t extend) {
  return Move(window, MoveByCell, MoveDirection::kForward, extend);
}

int32_t Document_StartOfLine(ZWND window, int32_t extend) {
  // In the `MoveToEndOf...` functions the direction picks the end: `kBack` goes to the start,
  // `kForward` to the end. Paragraphs, links and the whole text follow the same scheme.
  return Move(window, MoveToEndOfLine, MoveDirection::kBack, extend);
}

int32_t Document_EndOfLine(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfLine, MoveDirection::kForward, extend);
}

int32_t Document_StartOfParagraph(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfParagraph, MoveDirection::kBack, extend);
}

int32_t Document_EndOfParagraph(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfParagraph, MoveDirection::kForward, extend);
}

int32_t Document_StartOfLink(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfLink, MoveDirection::kBack, extend);
}

int32_t Document_EndOfLink(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfLink, MoveDirection::kForward, extend);
}

int32_t Document_SelectWord(ZWND window) {
  return GetFromDocument(window, SelectWordAtCaret);
}

int32_t Document_SelectField(ZWND window, const tagTAVID* field) {
  return GetFromDocument(window, [&](DocumentViewModel& view) { return SelectField(view, *field); });
}

int32_t Document_PageUp(ZWND window, int32_t extend) {
  return Move(window, MoveByPage, MoveDirection::kBack, extend);
}

int32_t Document_PageDown(ZWND window, int32_t extend) {
  return Move(window, MoveByPage, MoveDirection::kForward, extend);
}

int32_t Document_StartOfView(ZWND window, int32_t extend) {
  // The same scheme on the largest scale: `kBack` is the start of the text.
  return Move(window, MoveToEndOfText, MoveDirection::kBack, extend);
}

int32_t Document_EndOfView(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfText, MoveDirection::kForward, extend);
}

int32_t Document_GotoRecordHit(ZWND window, uint32_t record, uint32_t hit) {
  // The target is given by record and hit number, so the search needs no direction. `kForward` is
  // only passed on for the report.
  return GoToHit(
      window, [&](DocumentViewModel& view) { return GoToRecordHit(view, record, hit); },
      MoveDirection::kForward);
}

int32_t Document_LastHit(ZWND window) {
  // For first and last, the direction picks the end of the hits: `kBack` goes to the last one,
  // `kForward` to the first.
  return GoToHit(window, GoToFirstOrLastHit, MoveDirection::kBack);
}

int32_t Document_FirstHit(ZWND window) {
  return GoToHit(window, GoToFirstOrLastHit, MoveDirection::kForward);
}

int32_t Document_PrevHit(ZWND window) {
  return GoToHit(window, GoToNextOrPreviousHit, MoveDirection::kBack);
}

int32_t Document_NextHit(ZWND window) {
  return GoToHit(window, GoToNextOrPreviousHit, MoveDirection::kForward);
}

int32_t Document_IsPrevHit(ZWND window) {
  // Only asks and does not move the caret. The host gets 0 both when there is no such hit and when
  // the call fails.
  return GetFromDocument(
      window, [](DocumentViewModel& view) { return HasNextOrPreviousHit(view, MoveDirection::kBack); });
}

int32_t Document_IsNextHit(ZWND window) {
  return GetFromDocument(
      window, [](DocumentViewModel& view) { return HasNextOrPreviousHit(view, MoveDirection::kForward); });
}

int32_t Document_LastPartitionHit(ZWND window) {
  // Partitions go through `Move`, so the popup report made for hits is left out here, and the host
  // is not told if there is no partition.
  return Move(window, GoToFirstOrLastPartition, MoveDirection::kBack);
}

int32_t Document_FirstPartitionHit(ZWND window) {
  return Move(window, GoToFirstOrLastPartition, MoveDirection::kForward);
}

int32_t Document_PrevPartitionHit(ZWND window) {
  return Move(window, GoToNextOrPreviousPartition, MoveDirection::kBack);
}

int32_t Document_NextPartitionHit(ZWND window) {
  return Move(window, GoToNextOrPreviousPartition, MoveDirection::kForward);
}

int32_t Document_IsPrevPartitionHit(ZWND window) {
  // As with hits, this lets the host find out beforehand whether there is a partition to go to.
  return GetFromDocument(
      window, [](DocumentViewModel& view) { return HasNextOrPreviousPartition(view, MoveDirection::kBack); });
}

int32_t Document_IsNextPartitionHit(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) {
    return HasNextOrPreviousPartition(view, MoveDirection::kForward);
  });
}

int32_t Document_PrevLink(ZWND window) {
  return GoToLink(window, MoveDirection::kBack);
}

int32_t Document_NextLink(ZWND window) {
  return GoToLink(window, MoveDirection::kForward);
}

int32_t Document_FirstDestination(ZWND window, const tagTAVID* destination) {
  // `destination` must not be null. `Navigate` is used because the host picks the target, so
  // screen readers read the line there.
  return Navigate(window,
                  [&](DocumentViewModel& view) { GoToMark(view, Mark::Kind::kDestination, *destination); });
}

int32_t Document_FirstBookmark(ZWND window, const tagTAVID* bookmark) {
  return Navigate(window, [&](DocumentViewModel& view) { GoToMark(view, Mark::Kind::kBookmark, *bookmark); });
}

int32_t Document_SetSelection(ZWND window, uint32_t caretRecord, uint32_t caretOffset, uint32_t anchorRecord,
                              uint32_t anchorOffset) {
  return Navigate(window, [&](DocumentViewModel& view) {
    // The host gives the caret first, but `SelectAndShow` takes the anchor first. For the
    // arguments 2, 5, 1, 0 the anchor goes to record 1, offset 0, and the caret to record 2,
    // offset 5.
    SelectAndShow(view, {anchorRecord, anchorOffset}, {caretRecord, caretOffset});
  });
}
