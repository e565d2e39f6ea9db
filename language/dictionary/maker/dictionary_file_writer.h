// Functions for creating the prepared files of a dictionary (word_form_and_synonym_file.h).
#pragma once

#include <fstream>
#include <functional>
#include <hunspell/hunspell.hxx>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace language::maker {

// Calls `callback` for each line of a text file. Throws an exception if the file can't be read.
void ForEachLine(const std::string& path, const std::function<void(const std::string& line)>& callback);

std::vector<std::string> Split(const std::string& text, char separator);

// Writes one line for each word. The values contain everything that comes after the word, including tabs.
void WriteLines(const std::string& path, const std::map<std::string, std::string>& lines);

struct Stem {
  std::string root;             // empty if the word is a root itself
  std::set<std::string> forms;  // forms that are derived from this word
};

// The keys are words in lowercase. All text is Windows-1252.
using Stems = std::map<std::string, Stem>;
void WriteStems(const std::string& path, const Stems& stems);

// In the next two functions, `spellerPath` is the path of the speller's two files without their extensions.
// `exceptionsPath` is the path of a list of words that look like a form of another word, but aren't.

// Creates the word forms from the words and irregular forms in WordNet. Regular forms are added if a speller
// knows them. `otherSpellerPath` specifies the speller for the other kind of English, so that American and
// British spellings are forms of the same word.
Stems MakeEnglishStems(const std::string& wordNetPath, const std::string& spellerPath,
                       const std::string& otherSpellerPath, const std::string& exceptionsPath);
// Creates the word forms from the endings in the speller's files and two lists of irregular forms.
Stems MakeGermanStems(const std::string& spellerPath, const std::string& irregularWordsPath,
                      const std::string& ambiguousFormsPath, const std::string& exceptionsPath);

// Copies the file with the speller's endings. The file also contains replacements, from which suggestions are
// made, such as "a lot" for "alot". Replacements for fewer than four letters are left out: if such a
// replacement matches, newer versions of Hunspell make no other suggestions. For example, with "te" for "ch",
// the only suggestion for "wich" would be "wite".
void WriteEnglishEndings(const std::string& path, const std::string& sourcePath);

// Creates the file with synonyms from a thesaurus in MyThes format.
void WriteThesaurus(const std::string& path, const std::string& sourcePath);

}  // namespace language::maker
