#include "validate/document_scan/bad_link_remover.h"

#include <utility>

#include "validate/base/validation_results_folder.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

using flt::ToStringView;

std::string_view Shown(const char* query) {
  constexpr size_t kLongest = 127;
  return ToStringView(query).substr(0, kLongest);
}

bool IsVisible(TFCODE code) {
  return code == TF_TEXT || (code >= TF_END_PARA && code <= TF_HARD_SPACE) ||
         (code >= TF_BRIXA_OBJECT && code <= TF_CLASS_OBJECT);
}

bool Ends(TFCODE code, TFCODE opener) {
  switch (opener) {
    case TF_POPUP_LINK:
      return code == TF_START_LINK_TEXT;
    case TF_NOTE:
      return code == TF_END_NOTE;
    case TF_DEFINE_NAMED_POPUP:
      return code == TF_END_NAMED_POPUP;
    case TF_RESERVED_D1:
      return code == TF_RESERVED_D2;
    default:
      return opener != TF_NONE && (code == TF_END_HEADER || code == TF_END_FOOTER || code == TF_END_RESOURCE);
  }
}

// Returns whether the code begins a text outside the records, such as a header. If such a code is rejected,
// the reader doesn't send the code that ends the text.
bool BeginsTextAside(TFCODE code) {
  return code == TF_DEFINE_NAMED_POPUP || code == TF_RESERVED_D1 ||
         (flt::GetCodeInfo(code).classes & TFCLASS_RESOURCE);
}

}  // namespace

BadLinkRemover::BadLinkRemover(const flt::FilterStartInfo& start)
    : ChainFilter(start), dropsText_(flt::FltOptGetInt(start.options, "DropLinkText", 0) != 0) {
  const ValidationResultsFolder directory(*this,
                                          Tool()->buildInfo ? Tool()->buildInfo->validatorDirectory : "");
  directory.LoadNames(tree_);
  validationTime_ = directory.GetTime();
}

BadLinkRemover::~BadLinkRemover() {
  flt::CatchExceptions(
      Tool(), [&] { return flt::Messages(Tool()).FltLogMessage(msg::kLinksDropped, {droppedCount_}), 0; });
}

void BadLinkRemover::CheckValidationAge(const std::string& source) {
  std::error_code unknown;
  const auto changed = std::filesystem::last_write_time(source, unknown);
  if (unknown || changed <= validationTime_ || std::exchange(isOutdated_, true)) return;
  FltLogMessage(msg::kChangedSinceValidation, {source});
}

// Drops bad links, together with their text if `dropsText_` is true, and forwards all other codes. Returns 0
// for the dropped codes, because the reader doesn't send the code that ends a link if the link was rejected.
int32_t BadLinkRemover::WriteCode(const flt::Code& code) {
  if (code.code == TF_TAV_PATHNAME) CheckValidationAge(std::string(code.SecondName()));
  if (code.code == TF_DISABLE) ++disableCount_;
  if (code.code == TF_ENABLE && disableCount_ > 0) --disableCount_;
  if (disableCount_ > 0) return next_(code);

  Link& link = texts_.back().link;
  if (IsVisible(code.code)) return link == Link::kDropped && dropsText_ ? 0 : next_(code);
  if (code.code == TF_END_LINK) return std::exchange(link, Link::kNone) == Link::kDropped ? 0 : next_(code);
  // In a nested text such as a popup, TF_RECORD_NEW only ends a paragraph, and the link continues.
  if (code.code == TF_RECORD_NEW && texts_.size() == 1) link = Link::kNone;
  if (code.code == TFX_CUSTOM_LINK || flt::FindDefaultLinkStyle(code.code)) return BeginLink(code);
  return ForwardNesting(code);
}

int32_t BadLinkRemover::BeginLink(const flt::Code& link) {
  Link& state = texts_.back().link;
  if (IsBadLink(link)) {
    // A new link also ends the previous one. Because the new link is dropped, the previous link must be ended
    // explicitly.
    return std::exchange(state, Link::kDropped) == Link::kPassed ? std::min(next_(TF_END_LINK), 0) : 0;
  }
  const int32_t answer = next_(link);
  state = answer == 0 ? Link::kPassed : Link::kNone;
  if (link.code == TF_POPUP_LINK) texts_.push_back({link.code});
  return answer;
}

int32_t BadLinkRemover::ForwardNesting(const flt::Code& code) {
  const int32_t answer = next_(code);
  if (code.code == TF_NOTE || (answer == 0 && BeginsTextAside(code.code))) {
    texts_.push_back({code.code});
  } else if (Ends(code.code, texts_.back().opener)) {
    texts_.pop_back();
  }
  return answer;
}

bool BadLinkRemover::IsBadLink(const flt::Code& link) {
  if (!link.data) return false;
  if (link.code == TF_JUMP_LINK) {
    const FLTJUMPLINK& jump = *link.DataAs<FLTJUMPLINK>();
    const LinkTarget target(jump);
    if (tree_.IsValidJumpDest(ToStringView(jump.destination), target)) return false;
    FltLogMessage(target.IsInSameInfobase() ? msg::kJumpLinkDropped : msg::kExternalJumpLinkDropped,
                  {jump.destination, target.name});
  } else if (link.code == TF_QUERY_LINK) {
    const FLTQUERYLINK& query = *link.DataAs<FLTQUERYLINK>();
    const LinkTarget target(query);
    if (tree_.IsValidQueryLink(ToStringView(query.query), target)) return false;
    FltLogMessage(target.IsInSameInfobase() ? msg::kQueryLinkDropped : msg::kExternalQueryLinkDropped,
                  {Shown(query.query), target.name});
  } else if (link.code == TF_ENDNOTE_LINK) {
    const char* const query = link.DataAs<FLTQUERYNOTE>()->query;
    if (tree_.IsValidQueryTFRC(ToStringView(query), kEndNotes)) return false;
    FltLogMessage(msg::kEndNoteLinkDropped, {Shown(query)});
  } else {
    return false;
  }
  ++droppedCount_;
  return true;
}

}  // namespace validate
