#include "language/dictionary/dictionary.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "platform/path.h"

namespace language {
namespace {

constexpr size_t kMaxWord = 80;

// Truncates a text to the maximum length for a dictionary. Returns an empty string if the text contains
// characters that can't be stored, such as a line break.
std::string ToStorableText(const std::string& text) {
  const bool isLine =
      std::all_of(text.begin(), text.end(), [](char c) { return static_cast<uint8_t>(c) >= 32; });
  return isLine ? text.substr(0, kMaxWord) : std::string();
}

// Removes the first line from the text, and returns the word in it.
std::string_view TakeFirstLine(std::string_view& text) {
  std::string_view word = text.substr(0, text.find('\n'));
  text.remove_prefix(std::min(word.size() + 1, text.size()));
  if (word.ends_with('\r')) word.remove_suffix(1);
  return word;
}

std::set<std::string> ReadWords(std::string_view text) {
  std::set<std::string> words;
  while (!text.empty()) words.emplace(TakeFirstLine(text));
  words.erase("");
  return words;
}

std::string WithWord(std::string text, const std::string& word) {
  if (ReadWords(text).contains(word)) return text;
  if (!text.empty() && !text.ends_with('\n')) text += '\n';
  return text + word + '\n';
}

std::string WithoutWord(std::string_view text, const std::string& word) {
  std::string others;
  while (!text.empty()) {
    const std::string_view before = text;
    if (TakeFirstLine(text) != word) others += before.substr(0, before.size() - text.size());
  }
  return others;
}

// Reports whether a file is a list of words or phrases. Users may have selected a document, an infobase or
// any other file by mistake.
bool IsWordList(const std::string& path) {
  constexpr size_t kMaxBlanks = 3;  // per line, on average
  std::ifstream file(path, std::ios::binary);
  size_t lines = 1, blanks = 0, length = 0;
  for (std::istreambuf_iterator<char> next(file), end; next != end; ++next) {
    const auto c = static_cast<uint8_t>(*next);
    if (c == '\n') {
      ++lines;
      length = 0;
    } else if (c != '\r' && (c < 32 || ++length > kMaxWord)) {
      return false;
    }
    blanks += c == ' ';
  }
  return blanks <= kMaxBlanks * lines;
}

// Typing errors by which two words can differ. The most likely one comes first.
enum class Typo {
  kSpecialLetter,  // one word has "ß" or an umlaut where the other has "ss" or "ue", as in "daß" and "fuer"
  kDoubledLetter,  // consonants are doubled in only one of the words, as in "adress" and "address"
  kSwappedLetters,  // two neighboring letters are in the wrong order
  kSingleLetter,    // one letter is missing, extra or wrong
  kInUncommonWord,  // one of the last two errors, but the correct word isn't common
  kOther,
};

std::string RemoveDoubledConsonants(std::string_view word) {
  std::string single;
  std::ranges::unique_copy(word, std::back_inserter(single), [](char a, char b) {
    return a == b && std::string_view("aeiou").find(a) == std::string_view::npos;
  });
  return single;
}

// Writes German words without umlauts and "ß".
std::string ReplaceSpecialLetters(std::string_view word) {
  constexpr std::string_view kLetters = "\xE4\xF6\xFC\xDF", kReplacements[] = {"ae", "oe", "ue", "ss"};
  std::string replaced;
  for (const char& c : word) {
    const size_t letter = kLetters.find(c);
    replaced += letter == kLetters.npos ? std::string_view(&c, 1) : kReplacements[letter];
  }
  return replaced;
}

Typo CompareWords(std::string_view a, std::string_view b) {
  if (ReplaceSpecialLetters(a) == ReplaceSpecialLetters(b)) return Typo::kSpecialLetter;
  if (RemoveDoubledConsonants(a) == RemoveDoubledConsonants(b)) return Typo::kDoubledLetter;
  if (a.size() > b.size()) std::swap(a, b);
  const size_t start = static_cast<size_t>(std::mismatch(a.begin(), a.end(), b.begin()).first - a.begin());
  a.remove_prefix(start);
  b.remove_prefix(start);
  if (a.size() < b.size())
    return a == b.substr(1) && b[0] != ' ' && b[0] != '-' ? Typo::kSingleLetter : Typo::kOther;
  if (a.size() > 1 && a[0] == b[1] && a[1] == b[0] && a.substr(2) == b.substr(2))
    return Typo::kSwappedLetters;
  return a.empty() || a.substr(1) == b.substr(1) ? Typo::kSingleLetter : Typo::kOther;
}

std::string WithCapital(std::string word) {
  const std::string capital(1, static_cast<char>(word[0] - 32));
  if (MakeLexiconKey(capital)[0] == word[0] && capital[0] != word[0]) word[0] = capital[0];
  return word;
}

}  // namespace

int32_t Dictionary::Start(const std::string& userWordsPath) {
  const std::lock_guard lock(mutex_);
  const std::string words = platform::FindFileAnyCase(folder_, "ZRMAIN.LEX");
  const std::string endings = platform::FindFileAnyCase(folder_, "ZRMAIN.AFF");
  if (words.empty() || endings.empty()) return NL_DICTIONARY_NOT_READY;
  if (!userWordsPath.empty() && userWordsPath != userFile_.GetPath()) {
    std::error_code error;
    const bool exists = std::filesystem::exists(userWordsPath, error);
    if (exists && !(std::filesystem::is_regular_file(userWordsPath, error) && IsWordList(userWordsPath)))
      return NL_DICTIONARY_REFUSED;
    if (!exists) {
      // The umask decides who else may read a new list. Later changes keep its permissions.
      const int file = open(userWordsPath.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0644);
      if (file < 0) return NL_DICTIONARY_NOT_READY;
      close(file);
    }
    userFile_ = platform::AtomicTextFile(userWordsPath);
  }
  if (startCount_++ > 0) return NL_OK;

  const auto path = [this](const char* name) {
    const std::string found = platform::FindFileAnyCase(folder_, name);
    return found.empty() ? folder_ + "/" + name : found;
  };
  speller_ = Speller(words, endings);
  stems_.Open(path("ZRSTEM.LEX"));
  synonyms_.Open(path("ZRTHES.LEX"));
  edits_ = UserDictionary(path("ZREDIT.LEX"));
  return NL_OK;
}

void Dictionary::Stop() {
  const std::lock_guard lock(mutex_);
  if (startCount_ == 0 || --startCount_ > 0) return;
  speller_ = {};
  stems_.Close();
  synonyms_.Close();
  userFile_ = {};
  userWords_.clear();
}

bool Dictionary::IsReady() const {
  const std::lock_guard lock(mutex_);
  return startCount_ > 0;
}

bool Dictionary::IsKnownWord(const std::string& word) {
  const std::lock_guard lock(mutex_);
  if (startCount_ == 0) return false;
  RefreshUserWords();
  return speller_.IsKnownWord(word.substr(0, kMaxWord));
}

std::vector<std::string> Dictionary::Suggest(const std::string& word) {
  const std::lock_guard lock(mutex_);
  if (startCount_ == 0) return {};
  RefreshUserWords();
  const std::string truncated = word.substr(0, kMaxWord);
  if (speller_.IsKnownWord(truncated)) return {};
  std::vector<std::string> suggestions = speller_.Suggest(truncated);
  // Ignore case in the comparison, because any word can be capitalized at the beginning of a sentence.
  const std::string key = MakeLexiconKey(truncated);
  const auto isCommon = [this](const std::string& text) { return rules_.isCommon && rules_.isCommon(text); };
  // If the speller suggests two words first, such as "a lot" for "alot", this is a frequent mistake. But it
  // also divides words into rare ones, such as "Co lour" for "Colour".
  const size_t blank = suggestions.empty() ? std::string::npos : suggestions[0].find(' ');
  const bool isFrequentMistake =
      blank != std::string::npos && isCommon(MakeLexiconKey(suggestions[0].substr(0, blank)));
  const auto first = suggestions.begin() + (isFrequentMistake ? 1 : 0);
  std::ranges::stable_sort(first, suggestions.end(), {}, [&](const std::string& suggestion) {
    const std::string other = MakeLexiconKey(suggestion);
    const Typo typo = CompareWords(key, other);
    const bool isLikely = typo <= Typo::kDoubledLetter || isCommon(other);
    return isLikely ? typo : std::max(typo, Typo::kInUncommonWord);
  });
  return suggestions;
}

void Dictionary::RefreshUserWords() {
  if (userFile_.GetPath().empty() || !userFile_.Refresh()) return;
  const std::set<std::string> words = ReadWords(userFile_.Get());
  if (!std::includes(words.begin(), words.end(), userWords_.begin(), userWords_.end())) {
    speller_.RemoveAddedWords();
    userWords_.clear();
  }
  for (const std::string& word : words) {
    if (userWords_.insert(word).second) speller_.Add(word);
  }
}

std::vector<Association> Dictionary::GetAssociations(const std::string& word) {
  if (word.size() > kMaxWord) return {{word, NL_ASSOCIATION_EQUIVALENT}};
  const std::lock_guard lock(mutex_);
  return ListAssociations(word);
}

std::vector<Association> Dictionary::ListAssociations(const std::string& word) {
  std::vector<Association> list;
  std::set<std::string> seen;
  const auto add = [&](std::string_view text, uint32_t type) {
    if (!text.empty() && seen.insert(MakeLexiconKey(text)).second) list.push_back({std::string(text), type});
  };
  add(word, NL_ASSOCIATION_EQUIVALENT);
  if (startCount_ == 0) return list;

  const Stem stem = FindStem(word);
  const std::string& root = stem.root.empty() ? word : stem.root;
  std::vector<AssociationEdit> edits = edits_.GetEdits(word);
  if (MakeLexiconKey(root) != MakeLexiconKey(word)) {
    const std::vector<AssociationEdit>& more = edits_.GetEdits(root);
    edits.insert(edits.end(), more.begin(), more.end());
  }
  for (const AssociationEdit& edit : edits) {
    if (edit.isRemoved) seen.insert(MakeLexiconKey(edit.text));
  }
  const auto addEdits = [&](bool synonyms) {
    for (const AssociationEdit& edit : edits) {
      if (edit.isRemoved || (edit.type <= NL_ASSOCIATION_SYNONYM) != synonyms) continue;
      add(edit.text, synonyms ? NL_ASSOCIATION_SYNONYM : NL_ASSOCIATION_INFLECTION);
    }
  };

  add(stem.root, NL_ASSOCIATION_INFLECTION);
  if (rules_.findPlurals && word.size() > 1) {
    for (const std::string& plural : rules_.findPlurals(word)) {
      if (!IsOtherWord(plural, word, stem)) add(plural, NL_ASSOCIATION_PLURAL);
    }
  }
  for (const std::string& form : stem.forms) add(form, NL_ASSOCIATION_INFLECTION);
  addEdits(false);

  std::vector<std::string_view> synonyms = synonyms_.Find(word);
  if (synonyms.empty()) synonyms = synonyms_.Find(root);
  for (const std::string_view synonym : synonyms) add(synonym, NL_ASSOCIATION_SYNONYM);
  addEdits(true);
  return list;
}

// Reports whether a possible plural of a word is known as a form of a different word. For example, "Fläche"
// isn't a form of "flach", and "Maler" isn't a form of "Mal". Real plurals with such an umlaut or ending are
// always listed as forms of their noun, but others aren't, such as "Namen".
bool Dictionary::IsOtherWord(const std::string& plural, const std::string& word, const Stem& stem) const {
  if (plural.starts_with(word) && !plural.ends_with("er")) return false;
  const std::vector<std::string_view> found = stems_.Find(plural);
  if (found.empty()) return false;
  const std::string key = MakeLexiconKey(plural);
  const std::string root = found[0].empty() ? key : MakeLexiconKey(found[0]);
  if (root == MakeLexiconKey(stem.root.empty() ? word : stem.root)) return false;
  return std::ranges::none_of(stem.forms,
                              [&](const std::string& form) { return MakeLexiconKey(form) == key; });
}

Dictionary::Stem Dictionary::FindStem(const std::string& word) {
  const std::vector<std::string_view> own = stems_.Find(word);
  if (own.empty()) return FindStemOfCompound(word);
  Stem stem;
  stem.root = own[0];
  if (!stem.root.empty()) {
    const std::vector<std::string_view> ofRoot = stems_.Find(stem.root);
    if (!ofRoot.empty()) stem.forms.assign(ofRoot.begin() + 1, ofRoot.end());
  }
  stem.forms.insert(stem.forms.end(), own.begin() + 1, own.end());
  return stem;
}

// Finds the root and the forms of a compound by its last part. For example, the forms of "Bundesländer" are
// created from those of "Länder".
Dictionary::Stem Dictionary::FindStemOfCompound(const std::string& word) {
  if (word.size() < 6 || !IsKnownNoun(word)) return {};
  for (size_t at = 2; at + 3 <= word.size(); ++at) {
    if (stems_.Find(std::string_view(word).substr(at)).empty()) continue;
    const std::string before = word.substr(0, at);
    Stem stem = FindStem(word.substr(at));
    if (!stem.root.empty()) stem.root = before + MakeLexiconKey(stem.root);
    if (!stem.root.empty() && !IsKnownNoun(stem.root)) continue;
    for (std::string& form : stem.forms) form = before + MakeLexiconKey(form);
    std::erase_if(stem.forms, [this](const std::string& form) { return !IsKnownNoun(form); });
    return stem;
  }
  return {};
}

// Reports whether this is a known word. Nouns are also known if they are in lowercase.
bool Dictionary::IsKnownNoun(const std::string& word) {
  return speller_.IsKnownWord(word) || speller_.IsKnownWord(WithCapital(word));
}

int32_t Dictionary::ChangeUserWords(const std::function<std::string(const std::string&)>& change) {
  const std::string& path = userFile_.GetPath();
  if (startCount_ == 0 || path.empty()) return NL_DICTIONARY_NOT_READY;
  struct stat status;
  const mode_t mode = stat(path.c_str(), &status) == 0 ? status.st_mode & 0777 : 0644;
  return userFile_.ChangeText(mode, change) ? NL_OK : NL_DICTIONARY_NOT_READY;
}

int32_t Dictionary::AddWord(const std::string& word) {
  const std::lock_guard lock(mutex_);
  const std::string stored = ToStorableText(word);
  if (startCount_ > 0 && stored.empty()) return NL_DICTIONARY_REFUSED;
  return ChangeUserWords([&](const std::string& text) { return WithWord(text, stored); });
}

int32_t Dictionary::RemoveWord(const std::string& word) {
  const std::lock_guard lock(mutex_);
  bool exists = false;
  const int32_t result = ChangeUserWords([&](const std::string& text) {
    std::string others = WithoutWord(text, ToStorableText(word));
    exists = others != text;
    return others;
  });
  return result == NL_OK && !exists ? NL_DICTIONARY_NO_ENTRY : result;
}

int32_t Dictionary::AddAssociation(const std::string& word, const std::string& text, uint32_t type) {
  const std::lock_guard lock(mutex_);
  if (startCount_ == 0) return NL_DICTIONARY_NOT_READY;
  if (ToStorableText(word).empty() || ToStorableText(text).empty()) return NL_DICTIONARY_REFUSED;
  return edits_.Set(ToStorableText(word), {.text = ToStorableText(text), .type = type})
             ? NL_OK
             : NL_DICTIONARY_NOT_READY;
}

void Dictionary::PostponeSaving() {
  const std::lock_guard lock(mutex_);
  edits_.PostponeSaving();
}

int32_t Dictionary::SaveAssociations() {
  const std::lock_guard lock(mutex_);
  return edits_.Save() ? NL_OK : NL_DICTIONARY_NOT_READY;
}

int32_t Dictionary::RemoveAssociation(const std::string& word, const std::string& text) {
  const std::lock_guard lock(mutex_);
  if (startCount_ == 0) return NL_DICTIONARY_NOT_READY;
  const std::vector<Association> list = ListAssociations(ToStorableText(word));
  const std::string key = MakeLexiconKey(ToStorableText(text));
  // The first association is the word itself, which can't be removed.
  const bool exists =
      std::any_of(list.begin() + !list.empty(), list.end(),
                  [&](const Association& association) { return MakeLexiconKey(association.text) == key; });
  if (!exists) return NL_DICTIONARY_NO_ENTRY;
  return edits_.Set(ToStorableText(word), {.text = ToStorableText(text), .isRemoved = true})
             ? NL_OK
             : NL_DICTIONARY_NOT_READY;
}

}  // namespace language
