/*
 * Finds the next run that shows and measures embedded content; `Next` in the header calls
 * `EnterRun` whenever the offset reaches the end of a run.
 */
#include "controls/document/layout/character_iterator.h"

namespace document {
namespace {

bool HaveSameFont(const CharLook& a, const CharLook& b) {
  return &a.measure.GetFace() == &b.measure.GetFace() && a.measure.Size() == b.measure.Size() &&
         a.offset == b.offset;
}

}  // namespace

void CharacterIterator::EnterRun() {
  const TextPieceList<ParagraphPtr>& paragraphs = passage_->paragraphs;
  const uint32_t last = paragraphs.Length() - 1;
  const CharLook* const previousLook = look_;
  // Jumps from run to run until one shows. Capping the offset at the last character keeps the
  // lookup inside the passage and ends the loop even if all the text is hidden.
  for (;; offset_ = std::min(runEnd_, last)) {
    const size_t index = paragraphs.IndexAt(offset_);
    const Paragraph& paragraph = *paragraphs[index];
    const uint32_t start = paragraphs.GetStart(index);
    character_ = &paragraph.text[offset_ - start];
    run_ = &paragraph.RunAt(offset_ - start);
    runEnd_ = start + run_->end;
    look_ = &typesetter_->GetCharLook(typesetter_->GetParaLook(passage_->level, paragraph), *run_);
    if (!look_->isHidden || offset_ == last) break;
  }
  // Kerning applies only within one font, so a change of face, size or offset clears the previous
  // character.
  if (previousLook && !HaveSameFont(*previousLook, *look_)) previous_ = 0;
}

double CharacterIterator::EmbeddedWidth() const {
  if (run_->object)
    return typesetter_->ToTwips(
        typesetter_->GetObjectBox(run_->object, passage_->MaxPictureSize()).frame.width);
  return look_->measure.Width(typesetter_->GetGeneratedText(run_->generated));
}

}  // namespace document
