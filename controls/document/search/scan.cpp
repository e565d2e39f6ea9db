#include "controls/document/search/scan.h"

#include "controls/document/editor/stored_text.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/view/motions.h"
#include "controls/document/view/strings.enu.h"
#include "controls/errors/errors.h"

namespace document {
namespace {

// The records behind a scan are freed in batches of so many.
constexpr uint32_t kRecordsBetweenPrunes = 64;

uint64_t ChangesOf(Editor& editor) {
  return editor.Edits() + editor.Records().Upheavals();
}

}  // namespace

Scan::Scan(Editor& editor, std::function<bool()> exists, DOCUMENTSTOPPROC stop, void* user)
    : editor_(editor),
      exists_(std::move(exists)),
      stop_(stop),
      user_(user),
      textsShown_(GetView().TextsShown()) {
  editor_.Replacements() = 0;
  Enter(StartAtGoal(GetView()));
}

void Scan::Enter(Position position) {
  index_ = position.record;
  const RecordLayout& layout = editor_.Records().Layout(index_);
  if (layout.Text().isPassing) NeedSound(layout.Text());  // what is sought may stand there
  id_ = layout.Text().id;
  shown_.emplace(layout);
  // The words of an error are not the record's.
  at = layout.Text().isError ? Text().size() : shown_->IndexOf(position.offset);
  correctedTo = layout.Text().isError ? at : 0;
  changes_ = ChangesOf(editor_);
}

bool Scan::NextRecord() {
  at = Text().size() - 1;
  hasReachedEnd_ = index_ + 1 >= editor_.Records().Count();
  if (hasReachedEnd_) return false;
  editor_.GetStore().Write(editor_.Records().Get(index_));
  if (!corrected_.empty() && corrected_.back().before.id == id_)
    corrected_.back().version = editor_.Records().Text(index_).version;
  if (index_ % kRecordsBetweenPrunes == 0) GetView().Prune();
  Resume();
  Enter({std::min(index_ + 1, editor_.Records().Count() - 1)});
  if (!stop_) return true;
  const bool isStopped = stop_(user_);
  Resume();
  return !isStopped;
}

bool Scan::Resume() {
  if (!exists_()) throw TextIsGone();
  editor_.GetSurroundings().CatchUp();
  if (GetView().TextsShown() != textsShown_) throw TextIsGone();
  if (ChangesOf(editor_) == changes_) return true;
  Position position{index_, shown_->OffsetOf(at)};
  const bool wasBehindCorrection = correctedTo == at;
  if (tagTAVPAGE* const page = editor_.Records().Page()) {
    int32_t flag = 0;
    if (Tav_FindRecordByID(page, &id_, &position.record, &flag) != TAV_OK) position = {index_};
    if (flag != 0) position = {position.record + (flag < 0)};
  }
  Enter(editor_.Records().Clamped(position));
  if (wasBehindCorrection) correctedTo = at;
  return false;
}

void Scan::Correct(const std::function<std::vector<ShownText::Correction>()>& choose) {
  editor_.Run([&] {
    Resume();
    const std::vector<ShownText::Correction> corrections = choose();
    if (corrections.empty()) return;
    const uint32_t rest =
        editor_.Records().Text(index_).Length() - (shown_->OffsetOf(corrections.back().to - 1) + 1);
    const Record before = editor_.Records().Text(index_);
    editor_.Rewrite(index_, [&](const Record& record) { return shown_->Corrected(record, corrections); });
    if (corrected_.empty() || corrected_.back().before.id != id_) corrected_.push_back({before});
    editor_.Replacements() += static_cast<uint32_t>(corrections.size());
    Enter({index_, editor_.Records().Text(index_).Length() - rest});
    correctedTo = at;
  });
}

void Scan::CorrectSelection(const std::string& text, bool carriesCase) {
  if (!GetView().IsFound()) return;
  const size_t length = at - shown_->IndexOf(GetView().GetSelection().start.offset);
  if (length == 0) return;
  const std::string found = Text().substr(at - length, length);
  Correct([&]() -> std::vector<ShownText::Correction> {
    if (at < length || Text().compare(at - length, length, found) != 0) return {};
    return {{at - length, at, carriesCase ? InCaseOf(found, text) : text}};
  });
}

void Scan::TakeBack() {
  Store& store = editor_.GetStore();
  for (; !corrected_.empty(); corrected_.pop_back()) {
    if (!exists_()) throw TextIsGone();
    const auto& [before, version] = corrected_.back();
    if (store.VersionOf(before.id) == version) store.Restore(before);
    if (stop_) stop_(user_);
  }
  editor_.Replacements() = 0;
  const Selection& selection = GetView().GetSelection();
  GetView().TextChanged(selection.anchor, selection.caret);
}

void Scan::Select(size_t from, size_t to) {
  GetView().Select({index_, shown_->OffsetOf(from)}, {index_, shown_->OffsetOf(to - 1) + 1});
  GetView().RevealCaret(kUpperThird);
  GetView().MarkAsFound();
}

void Scan::Finish() {
  GetView().MoveCaret({index_, shown_->OffsetOf(at)}, false);
  GetView().RevealCaret(kUpperThird);
  if (hasReachedEnd_) controls::Fail(ZRCTRL_NO_DATA, msg::kTextEndsHere);
}

std::string SearchText(const char* text) {
  std::string plain = text ? text : "";
  if (plain.size() > DOCUMENT_MAX_FIND_TEXT) controls::Fail(ZRCTRL_FAILED, msg::kSearchTextTooLong);
  std::ranges::replace_if(
      plain, [](char c) { return IsControl(c) && c != kTab; }, ' ');
  return plain;
}

}  // namespace document
