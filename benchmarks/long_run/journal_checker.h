// Checks whether the infobase contains what the users of a long run have done. The user processes write their
// actions and the messages that they received to a file, the journal.
//
// Each typed text contains a unique word, its mark. Each line of the journal starts with the name of the user
// process that wrote it, followed by one of these entries:
//
//   types MARK BEFORE AFTER    a text was typed between these two marks ("-" for none)
//   has MARK, lacks MARK       from now on, the text in the window contains the mark, or doesn't
//   doubles MARK               from now on, the mark may occur several times, and reappear after a deletion
//   asks                       the user was asked about a conflict. If the process ends now, the conflict may
//                              be only partly resolved
//   saves                      the user starts to save; followed by "saved" or "fails", as reported to the
//   user
//   leaves                     the user closes the infobase without saving
//   dies                       the process was killed
//
// All other lines are only for people who read the journal.
#pragma once

#include <cctype>
#include <fstream>
#include <map>
#include <optional>
#include <set>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

namespace long_run {

inline constexpr const char* kUsers[] = {"ann", "bob", "cid"};
inline constexpr char kNoMark[] = "-";

// Returns all marks in the text with their offsets. A mark consists of a user's name and a number with at
// least four digits.
inline std::vector<std::pair<uint32_t, std::string>> FindMarks(std::string_view text) {
  constexpr size_t kShortest = 7;
  std::vector<std::pair<uint32_t, std::string>> marks;
  for (size_t start = 0, end; start < text.size(); start = end + 1) {
    for (end = start; end < text.size() && std::isalnum(static_cast<uint8_t>(text[end]));) ++end;
    const std::string_view word = text.substr(start, end - start);
    for (const std::string_view user : kUsers)
      if (word.size() >= kShortest && word.starts_with(user))
        marks.emplace_back(static_cast<uint32_t>(start), word);
  }
  return marks;
}

class JournalChecker {
 public:
  explicit JournalChecker(const std::string& journal) : journal_(journal) {
    std::ifstream file(journal);
    for (std::string line; std::getline(file, line);) ReadLine(line);
  }

  // `stored` contains the marks in the infobase, in the order of the text. Returns descriptions of all
  // errors.
  std::vector<std::string> Compare(const std::vector<std::string>& stored) {
    Places places;
    for (size_t place = 0; place < stored.size(); ++place) places[stored[place]].push_back(place);
    std::vector<std::string> faults;
    std::map<std::string, size_t> undecided;
    for (const auto& [name, life] : processes_)
      if (life.isSaving)
        for (const auto& [mark, isThere] : life.changes) ++undecided[mark];
    for (auto& [name, life] : processes_)
      if (life.isSaving && !ResolveInterruptedSave(name, life, places, undecided))
        faults.push_back(name + " died in a save, and half of it is there");

    const auto onlyPlace = [&](const std::string& mark) -> std::optional<size_t> {
      const auto found = places.find(mark);
      if (found == places.end() || found->second.size() != 1 || entries_[mark].isDoubled) return std::nullopt;
      return found->second.front();
    };
    for (const auto& [mark, entry] : entries_) {
      const size_t count = places.contains(mark) ? places[mark].size() : 0;
      const auto place = onlyPlace(mark), before = onlyPlace(entry.before), behind = onlyPlace(entry.after);
      const bool isThere = entry.isSaved && !entry.isDeleted;
      if (isThere && count == 0 && !entry.canBeMissing)
        faults.push_back(mark + " is lost");
      else if (entry.isDoubled)
        continue;
      else if (!isThere && count > 0)
        faults.push_back(mark +
                         (entry.isDeleted ? " was deleted, but is there" : " was not saved, but is there"));
      else if (count > 1)
        faults.push_back(mark + " is there " + std::to_string(count) + " times");
      else if (place && ((before && *before > *place) || (behind && *behind < *place)))
        faults.push_back(mark + " is no longer between " + entry.before + " and " + entry.after);
    }
    for (const auto& [mark, found] : places)
      if (!entries_.contains(mark)) faults.push_back(mark + " is there, but nobody has typed it");
    return faults;
  }

 private:
  using Places = std::map<std::string, std::vector<size_t>>;
  struct Entry {
    std::string before = kNoMark, after = kNoMark;
    bool isSaved = false, isDeleted = false, isDoubled = false;
    bool canBeMissing = false;  // several users have deleted or restored the text, so it may exist or not
  };
  struct UserProcess {
    std::map<std::string, bool> changes;  // changes since the last save: whether the text contains the mark
    bool isSaving = false, hasAsked = false;
  };

  void ReadLine(const std::string& line) {
    std::istringstream words(line);
    std::string name, verb, mark;
    words >> name >> verb >> mark;
    UserProcess& life = processes_[name];
    if (verb == "types") words >> entries_[mark].before >> entries_[mark].after;
    if (verb == "types" || verb == "has" || verb == "lacks") life.changes[mark] = verb != "lacks";
    if (verb == "has" && entries_[mark].isDoubled) entries_[mark].canBeMissing = true;
    if (verb == "doubles") entries_[mark].isDoubled = true;
    if (verb == "asks") life.hasAsked = true;
    if (verb == "saves" || verb == "fails") life.isSaving = verb == "saves";
    if (verb == "saved") ApplyChanges(life.changes);
    if (verb == "saved" || verb == "leaves" || (verb == "dies" && !life.isSaving)) life = {};
  }

  void ApplyChanges(const std::map<std::string, bool>& changes) {
    for (const auto& [mark, isThere] : changes) {
      Entry& entry = entries_[mark];
      // Undo can restore a record that was deleted before the last save. Another user may delete it again at
      // the same time, so both results are correct.
      entry.canBeMissing |= isThere && entry.isDeleted;
      entry.isDeleted = !isThere;
      entry.isSaved |= isThere;
    }
  }

  // If a process was killed while saving, either all of its changes must be stored or none. Checks this, and
  // accepts what is stored as the new state. The check ignores marks that several such processes have
  // changed.
  bool ResolveInterruptedSave(const std::string& name, UserProcess& life, const Places& places,
                              const std::map<std::string, size_t>& undecided) {
    std::set<bool> outcomes;
    std::ofstream journal(journal_, std::ios::app);
    for (auto& [mark, isThere] : life.changes) {
      const Entry& entry = entries_[mark];
      const bool isFound = places.contains(mark);
      const bool isDecidedHere = !entry.isDeleted && !entry.isDoubled && !entry.canBeMissing &&
                                 entry.isSaved != isThere && undecided.at(mark) == 1;
      if (isDecidedHere) outcomes.insert(isFound == isThere);
      if (isFound != isThere) journal << name << (isFound ? " has " : " lacks ") << mark << '\n';
      isThere = isFound;
    }
    journal << name << " saved\n";
    ApplyChanges(life.changes);
    return outcomes.size() < 2 || life.hasAsked;
  }

  const std::string journal_;
  std::map<std::string, Entry> entries_;
  std::map<std::string, UserProcess> processes_;
};

}  // namespace long_run
