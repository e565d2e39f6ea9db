// Moving the caret.
#include "controls/document/exports/export_frame.h"
#include "controls/document/view/strings.enu.h"

using namespace document;

namespace {

// `motion` takes the view and the arguments.
template <class Motion, class... Arguments>
int32_t Move(ZWND window, Motion motion, Arguments... arguments) {
  // The lambda holds the arguments by reference, so it has to run before this function returns.
  // What the motion returns is dropped. `Motion` is deduced from a plain function name, so a
  // motion can't be overloaded, and its default arguments don't apply here: each export passes
  // them all.
  return Change(window, [&](View& view) { motion(view, arguments...); });
}

// Unlike the motions that go through `Move`, this one looks at the result: when the step fails,
// the caller gets ZRCTRL_NO_DATA instead of success.
int32_t StepCharacters(ZWND window, Way way, uint32_t count, bool extend) {
  return Change(window, [&](View& view) {
    if (!MoveByCharacters(view, way, count, extend)) controls::Fail(ZRCTRL_NO_DATA, msg::kTextEndsHere);
  });
}

// `go` is one of two searches with the same signature, to the outermost hit or to the next one,
// and `way` gives the direction for both.
int32_t GoToHit(ZWND window, std::optional<Opener> (*go)(View&, Way), Way way) {
  return Tell(window, [&](DocumentWindow& document) {
    // Stands outside the inner lambda, because the result is needed after `Operate` has returned.
    // It stays empty unless the search hands back an opener, and then nothing is reported.
    std::optional<Opener> opener;
    document.Operate([&] { opener = go(document.GetView(), way); });
    if (opener) document.ReportHit(*opener, way);
  });
}

// Takes the document and not just its view, since the progress of the search is counted by the
// editor's `LongWork`.
int32_t GoToLink(ZWND window, Way way) {
  return Change(window, [way](DocumentWindow& document) {
    View& view = document.GetView();
    LongWork& work = document.GetEditor().GetWork();
    // Lives until the end of the lambda, and so is also destroyed when the search throws.
    const LongWork::Frame frame(work);
    // Read before the move, which changes the caret.
    const uint32_t record = view.GetSelection().caret.record;
    work.Begin(DOCUMENT_WORK_SEEKING);
    // The number of records that the search may have to pass. With 100 records and the caret in
    // record 30, that is 30 on the way back and 70 on the way forward.
    work.Expect(way == Way::kBack ? record : view.Records().Count() - record);
    // The search calls this back as it goes on, which is what advances the work begun above.
    MoveToNextLink(view, way, [&] { work.Step(); });
  });
}

}  // namespace

// `extend` comes as a number and becomes a bool on the way: any value but 0 extends.
int32_t Document_CharLeft(ZWND window, uint32_t count, int32_t extend) {
  return StepCharacters(window, Way::kBack, count, extend);
}

int32_t Document_CharRight(ZWND window, uint32_t count, int32_t extend) {
  return StepCharacters(window, Way::kForward, count, extend);
}

int32_t Document_LineUp(ZWND window, uint32_t count, int32_t extend) {
  return Move(window, MoveByLines, Way::kBack, count, extend);
}

int32_t Document_LineDown(ZWND window, uint32_t count, int32_t extend) {
  return Move(window, MoveByLines, Way::kForward, count, extend);
}

int32_t Document_WordLeft(ZWND window, int32_t extend) {
  return Move(window, MoveByWord, Way::kBack, extend);
}

int32_t Document_WordRight(ZWND window, int32_t extend) {
  return Move(window, MoveByWord, Way::kForward, extend);
}

int32_t Document_CellLeft(ZWND window, int32_t extend) {
  return Move(window, MoveByCell, Way::kBack, extend);
}

int32_t Document_CellRight(ZWND window, int32_t extend) {
  return Move(window, MoveByCell, Way::kForward, extend);
}

// One motion serves both ends of the line, and kBack picks the start. Paragraph, link and text
// work the same way below.
int32_t Document_StartOfLine(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfLine, Way::kBack, extend);
}

int32_t Document_EndOfLine(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfLine, Way::kForward, extend);
}

int32_t Document_StartOfParagraph(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfParagraph, Way::kBack, extend);
}

int32_t Document_EndOfParagraph(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfParagraph, Way::kForward, extend);
}

int32_t Document_StartOfLink(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfLink, Way::kBack, extend);
}

int32_t Document_EndOfLink(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfLink, Way::kForward, extend);
}

// What `SelectField` returns is the answer, hence `Ask` and not `Move`. `field` is dereferenced,
// so it must point to an ID.
int32_t Document_SelectField(ZWND window, const tagTAVID* field) {
  return Ask(window, [&](View& view) { return SelectField(view, *field); });
}

int32_t Document_PageUp(ZWND window, int32_t extend) {
  return Move(window, MoveByPage, Way::kBack, extend);
}

int32_t Document_PageDown(ZWND window, int32_t extend) {
  return Move(window, MoveByPage, Way::kForward, extend);
}

int32_t Document_StartOfView(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfText, Way::kBack, extend);
}

int32_t Document_EndOfView(ZWND window, int32_t extend) {
  return Move(window, MoveToEndOfText, Way::kForward, extend);
}

// Goes through `Move`, not `GoToHit`, so no opener is passed to `ReportHit` here.
int32_t Document_GotoRecordHit(ZWND window, uint32_t record, uint32_t hit) {
  return Move(window, GoToRecordHit, record, hit);
}

// The way is that of the search and not the end it leads to: going back from the end, the
// outermost hit is the last one. This is the reverse of `Document_StartOfView`, where kBack leads
// to the start.
int32_t Document_LastHit(ZWND window) {
  return GoToHit(window, GoToOutermostHit, Way::kBack);
}

int32_t Document_FirstHit(ZWND window) {
  return GoToHit(window, GoToOutermostHit, Way::kForward);
}

int32_t Document_PrevHit(ZWND window) {
  return GoToHit(window, GoToNextHit, Way::kBack);
}

int32_t Document_NextHit(ZWND window) {
  return GoToHit(window, GoToNextHit, Way::kForward);
}

// "Next" is meant along the given way, so with kBack it is the hit before.
int32_t Document_IsPrevHit(ZWND window) {
  return Ask(window, [](View& view) { return HasNextHit(view, Way::kBack); });
}

int32_t Document_IsNextHit(ZWND window) {
  return Ask(window, [](View& view) { return HasNextHit(view, Way::kForward); });
}

// Paired as for hits: kBack gives the last partition, kForward the first.
int32_t Document_LastPartitionHit(ZWND window) {
  return Move(window, GoToOutermostPartition, Way::kBack);
}

int32_t Document_FirstPartitionHit(ZWND window) {
  return Move(window, GoToOutermostPartition, Way::kForward);
}

int32_t Document_PrevPartitionHit(ZWND window) {
  return Move(window, GoToNextPartition, Way::kBack);
}

int32_t Document_NextPartitionHit(ZWND window) {
  return Move(window, GoToNextPartition, Way::kForward);
}

int32_t Document_IsPrevPartitionHit(ZWND window) {
  return Ask(window, [](View& view) { return HasNextPartition(view, Way::kBack); });
}

int32_t Document_IsNextPartitionHit(ZWND window) {
  return Ask(window, [](View& view) { return HasNextPartition(view, Way::kForward); });
}

int32_t Document_PrevLink(ZWND window) {
  return GoToLink(window, Way::kBack);
}

int32_t Document_NextLink(ZWND window) {
  return GoToLink(window, Way::kForward);
}

// Destinations and bookmarks share `GoToMark`, so the kind has to go along with the ID. The
// pointer is dereferenced and must not be null.
int32_t Document_FirstDestination(ZWND window, const tagTAVID* destination) {
  return Lead(window, [&](View& view) { GoToMark(view, Mark::Kind::kDestination, *destination); });
}

int32_t Document_FirstBookmark(ZWND window, const tagTAVID* bookmark) {
  return Lead(window, [&](View& view) { GoToMark(view, Mark::Kind::kBookmark, *bookmark); });
}

int32_t Document_SetSelection(ZWND window, uint32_t caretRecord, uint32_t caretOffset, uint32_t anchorRecord,
                              uint32_t anchorOffset) {
  return Lead(window, [&](View& view) {
    // The order changes here: the export takes the caret first, `SelectAndShow` the anchor. Caret
    // 5, 10 and anchor 3, 0 are handed on as {3, 0}, {5, 10}. The two are not sorted, so the caret
    // may also stand before the anchor.
    SelectAndShow(view, {anchorRecord, anchorOffset}, {caretRecord, caretOffset});
  });
}
