// What the makers of the dictionary's files have in common.
#pragma once

#include <fstream>
#include <functional>
#include <hunspell/hunspell.hxx>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace language::maker {

// Every line of a text file. Throws when the file can't be read.
void ForEachLine(const std::string& path, const std::function<void(const std::string& line)>& callback);

std::vector<std::string> Split(const std::string& text, char separator);

// Words and what stands behind each, tabs included.
void WriteLines(const std::string& path, const std::map<std::string, std::string>& lines);

struct Stem {
  std::string root;             // empty: the word is one
  std::set<std::string> forms;  // that the word has itself
};

// By word in small letters. All text in the code page of stored text.
using Stems = std::map<std::string, Stem>;
void WriteStems(const std::string& path, const Stems& stems);

// `speller` is the path of its two files without their endings; `ownWords` a list of words that look like a
// form of another one and are none.

// From WordNet, whose words and irregular forms are the base; of the regular forms those that the speller
// knows.
Stems MakeEnglishStems(const std::string& wordNetPath, const std::string& spellerPath,
                       const std::string& exceptionsPath);
// From the speller's own endings and a list of irregular words.
Stems MakeGermanStems(const std::string& spellerPath, const std::string& irregularWordsPath,
                      const std::string& exceptionsPath);

// The speller's endings. Of its replacements only those of four letters and more, such as "a lot" for "alot":
// newer versions of Hunspell suggest nothing else once one fits, as te for ch, and then only "wite" for
// "wich".
void WriteEnglishEndings(const std::string& path, const std::string& sourcePath);

// From a thesaurus of the MyThes kind.
void WriteThesaurus(const std::string& path, const std::string& sourcePath);

}  // namespace language::maker
