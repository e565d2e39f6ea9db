// Creates the files of a dictionary in FOLDER:
//
//   lexicon_maker english FOLDER SPELLER THESAURUS OWN_WORDS
//   lexicon_maker german FOLDER SPELLER THESAURUS OWN_WORDS IRREGULAR_WORDS AMBIGUOUS_FORMS
#include <filesystem>
#include <iostream>

#include "language/dictionary/maker/dictionary_file_writer.h"

int main(int count, char** arguments) {
  using namespace language::maker;
  if (count < 6 || (std::string(arguments[1]) == "german" && count < 8)) return 1;
  const std::string language = arguments[1], folder = arguments[2], speller = arguments[3];
  try {
    const auto replace = std::filesystem::copy_options::overwrite_existing;
    std::filesystem::create_directories(folder);
    WriteStems(folder + "/ZRSTEM.LEX",
               language == "german" ? MakeGermanStems(speller, arguments[6], arguments[7], arguments[5])
                                    : MakeEnglishStems("/usr/share/wordnet", speller, arguments[5]));
    WriteThesaurus(folder + "/ZRTHES.LEX", arguments[4]);
    if (language == "english")
      WriteEnglishEndings(folder + "/ZRMAIN.AFF", speller + ".aff");
    else
      std::filesystem::copy_file(speller + ".aff", folder + "/ZRMAIN.AFF", replace);
    std::filesystem::copy_file(speller + ".dic", folder + "/ZRMAIN.LEX", replace);
  } catch (const std::exception& error) {
    std::cerr << "lexicon_maker: " << error.what() << "\n";
    return 1;
  }
  return 0;
}
