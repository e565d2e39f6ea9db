#include "dialogs/natural_sort_iterator.h"

#include <QCollator>
#include <algorithm>

#include "platform/desk/qt_interop.h"

namespace dialogs {
namespace {

void Sort(std::vector<std::string>* names) {
  std::vector<std::pair<QCollatorSortKey, std::string>> keyed;
  for (std::string& name : *names)
    keyed.emplace_back(desk::GetNameCollator().sortKey(desk::ToQt(name)), std::move(name));
  std::ranges::stable_sort(keyed, [](const auto& a, const auto& b) { return a.first < b.first; });
  std::ranges::transform(keyed, names->begin(), [](auto& entry) { return std::move(entry.second); });
}

}  // namespace

NaturalSortIterator::NaturalSortIterator(tagTAVITERATOR* names, bool (*isListed)(std::string_view name),
                                         size_t minUnsorted)
    : isListed_(isListed) {
  handle = names;
  if (!names) return;
  char name[TAV_NAME_SIZE];
  int32_t result = Tav_FirstA(names, 0, name);
  for (; result == TAV_OK && (isListed || names_.size() < minUnsorted); result = Tav_NextA(names, 0, name))
    if (!isListed || isListed(name)) names_.emplace_back(name);
  if (result != TAV_END_OF_DATA) return;
  const bool isSorted = names_.size() < minUnsorted;
  if (isSorted) Sort(&names_);

  Find = isSorted ? FindSorted : FindUnsorted;
  First = [](tagVLISTBOXITERATOR* self, uint32_t count, char* entry) { return GoTo(self, count, entry); };
  Last = [](tagVLISTBOXITERATOR* self, uint32_t count, char* entry) {
    return GoTo(self, std::ssize(static_cast<NaturalSortIterator*>(self)->names_) - 1 - count, entry);
  };
  Next = [](tagVLISTBOXITERATOR* self, uint32_t count, char* entry) {
    return GoTo(self, static_cast<NaturalSortIterator*>(self)->index_ + count + 1, entry);
  };
  Prev = [](tagVLISTBOXITERATOR* self, uint32_t count, char* entry) {
    return GoTo(self, static_cast<NaturalSortIterator*>(self)->index_ - count - 1, entry);
  };
}

int32_t NaturalSortIterator::FindSorted(tagVLISTBOXITERATOR* self, const char* text, char* name) {
  const std::vector<std::string>& all = static_cast<NaturalSortIterator*>(self)->names_;
  const auto isBefore = [wanted = desk::ToQt(text)](const std::string& one) {
    return desk::GetNameCollator().compare(desk::ToQt(one), wanted) < 0;
  };
  return GoTo(self, std::ranges::partition_point(all, isBefore) - all.begin(), name);
}

int32_t NaturalSortIterator::FindUnsorted(tagVLISTBOXITERATOR* self, const char* text, char* name) {
  const auto& list = *static_cast<NaturalSortIterator*>(self);
  int32_t result = Tav_FindA(list.handle, text, name);
  while (result == TAV_OK && !list.isListed_(name)) result = Tav_NextA(list.handle, 0, name);
  return result == TAV_OK ? GoTo(self, std::ranges::find(list.names_, name) - list.names_.begin(), name)
                          : result;
}

int32_t NaturalSortIterator::GoTo(tagVLISTBOXITERATOR* self, ptrdiff_t index, char* name) {
  auto& list = *static_cast<NaturalSortIterator*>(self);
  if (index < 0 || index >= std::ssize(list.names_)) return TAV_END_OF_DATA;
  list.index_ = index;
  const std::string& found = list.names_[static_cast<size_t>(index)];
  name[found.copy(name, TAV_NAME_SIZE - 1)] = 0;
  return TAV_OK;
}

}  // namespace dialogs
