/*
 * Filters, formats and sorts messages as they are added, so that logging them later is a plain
 * loop over the list.
 */
#include "validate/link_check/message_list.h"

#include <algorithm>

#include "validate/base/whole_data.h"

namespace validate {
namespace {

// Returns the severity of a message; lower numbers are more serious. Messages without a type are treated like
// notices.
uint32_t Rank(FLTLOGTYPE type) {
  return type == FLTLOG_PLAIN ? kReportAll : type;
}

}  // namespace

void CFltLogMessageDataList::Add(uint32_t messageId, flt::Inserts inserts) {
  const std::string_view whole = messages_->GetString(messageId);
  const flt::ParsedMessage message = flt::ParseMessage(whole);
  // The limit is never stricter than FLTLOG_ERROR, so errors pass at every report level.
  if (Rank(message.type) > std::max<uint32_t>(level_, FLTLOG_ERROR)) return;
  // Inserts before the first less serious message. Messages of equal rank thus keep the order in
  // which they were added.
  const auto place = std::ranges::find_if(
      savedMessages_, [&](const CFltLogMessageData& other) { return Rank(other.type) > Rank(message.type); });
  // Only the text gets the inserts. The header in front of it is copied unchanged, which requires
  // the text to be the end of the whole string.
  savedMessages_.insert(place,
                        {message.type, std::string(whole.substr(0, whole.size() - message.text.size())) +
                                           message.FormatText(inserts)});
}

bool CFltLogMessageDataList::HasType(FLTLOGTYPE type) const {
  return std::ranges::count(savedMessages_, type, &CFltLogMessageData::type) > 0;
}

void CFltLogMessageDataList::LogSavedMesList() const {
  for (const CFltLogMessageData& message : savedMessages_) messages_->LogText(nullptr, message.text);
}

}  // namespace validate
