// Creates the files of a dictionary in FOLDER:
//
//   lexicon_maker english FOLDER SPELLER THESAURUS OWN_WORDS OTHER_SPELLER.dic
//   lexicon_maker german FOLDER SPELLER THESAURUS OWN_WORDS IRREGULAR_WORDS AMBIGUOUS_FORMS
#include <filesystem>
#include <iostream>

#include "language/dictionary/maker/dictionary_file_writer.h"

int main(int count, char** arguments) {
  using namespace language::maker;
  // Without arguments, arguments[1] is a null pointer, so the count is tested first.
  const bool isGerman = count > 1 && std::string(arguments[1]) == "german";
  // The count includes the program's name: English needs six arguments after it, German seven.
  if (count != (isGerman ? 8 : 7)) return 1;
  const std::string folder = arguments[2], speller = arguments[3];
  try {
    // Without this option, copy_file throws if the target exists, and a second run into the same
    // folder would fail.
    const auto replace = std::filesystem::copy_options::overwrite_existing;
    std::filesystem::create_directories(folder);
    // For English, the ending is removed below, because spellers are passed without one:
    // "/x/en.dic" becomes "/x/en".
    const std::filesystem::path last = arguments[6];
    WriteStems(folder + "/ZRSTEM.LEX",
               isGerman ? MakeGermanStems(speller, last, arguments[7], arguments[5])
                        : MakeEnglishStems("/usr/share/wordnet", speller, last.parent_path() / last.stem(),
                                           arguments[5]));
    WriteThesaurus(folder + "/ZRTHES.LEX", arguments[4]);
    if (isGerman)
      std::filesystem::copy_file(speller + ".aff", folder + "/ZRMAIN.AFF", replace);
    else
      WriteEnglishEndings(folder + "/ZRMAIN.AFF", speller + ".aff");
    std::filesystem::copy_file(speller + ".dic", folder + "/ZRMAIN.LEX", replace);
  } catch (const std::exception& error) {
    // Files written before the error remain in the folder.
    std::cerr << "lexicon_maker: " << error.what() << "\n";
    return 1;
  }
  return 0;
}
