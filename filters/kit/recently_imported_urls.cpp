#include "filters/kit/recently_imported_urls.h"

#include <algorithm>

#include "filters/kit/option_string.h"
#include "filters/kit/url_parsing.h"

namespace flt {
namespace {

constexpr std::string_view kHistory = "Options\\URLHistory";

int64_t HistoryCount(const uikit::Key& filter) {
  return filter.GetSubkey(kOptionsBlock).ReadNumber("HistoryCount").value_or(0);
}

}  // namespace

std::vector<std::string> ReadUrlHistory(const uikit::Key& filter) {
  OptionEntries entries = filter.GetSubkey(kHistory).GetValues();
  std::ranges::stable_sort(entries, {},
                           [](const OptionEntry& entry) { return ParseLeadingNumber(entry.name); });
  std::vector<std::string> urls;
  for (OptionEntry& entry : entries) {
    if (!entry.text.empty()) urls.push_back(std::move(entry.text));
  }
  return urls;
}

bool WriteUrlHistory(const uikit::Key& filter, const std::vector<std::string>& urls) {
  const int64_t count = std::min(HistoryCount(filter), std::ssize(urls));
  uikit::KeyBatch batch;
  const uikit::Key key = filter.InBatch(batch);
  key.Delete(kHistory);
  for (int64_t i = 0; i < count; ++i)
    key.GetSubkey(kHistory).Write(std::to_string(i + 1), WithoutPassword(urls[i]));
  return batch.Commit();
}

bool AddToUrlHistory(const uikit::Key& filter, const std::vector<std::string>& urls) {
  if (HistoryCount(filter) < 1) return true;
  std::vector<std::string> history = ReadUrlHistory(filter);
  for (const std::string& typed : urls) {
    const std::string url = WithoutPassword(typed);
    std::erase(history, url);
    history.insert(history.begin(), url);
  }
  return WriteUrlHistory(filter, history);
}

}  // namespace flt
