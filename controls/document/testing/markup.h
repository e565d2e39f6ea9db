// Record text as tests write and read it.
//
// Markup is plain text with one token in each pair of braces:
//
//   {p} {t} {n} {_}                     paragraph end, tab, line break, hard space
//   {char bold=1 size=400 face=Arial}   the whole character format; "_" in a value is a blank
//   {para align=1 left=720 tab=1440:2}  the paragraph's format; a border is width:space:colour
//   {table cols=1440,-5000 gap=0} {cell cols=2 rows=1 header=1 shade=0xFF} {c} {r} {/table}
//   {link Jump DATA STYLE} {/link} {popup CONTENT} {note CONTENT} {picture ID WIDTH HEIGHT} {generate 2}
//   {field ID} {/field ID} {highlighter ID} {/highlighter ID} {style ID} {/style} {parastyle ID}
//   {hit} {/hit} {heading} {/heading} {dest ID} {bookmark ID} {comment TEXT} {script TEXT} {prox} {sentence}
//   {level ID} {group ID} {pagebreak} {tagged} {reconciled} {record}
//
// An ID is a number, or a name of `Names`.
#pragma once

#include <map>
#include <random>
#include <string>
#include <string_view>

#include "controls/document/text/record.h"
#include "controls/document/text/token_writer.h"

namespace document {

using Names = std::map<std::string, tagTAVID>;

void SendMarkup(std::string_view markup, TokenSink& sink, const Names& names = {});
// The members that the settings of {char} and {para} give, laid over the defaults.
tagTAVCHARA ParseCharFormat(std::string_view settings,
                            const tagTAVCHARA& defaults = EmptyFormat<tagTAVCHARA>());
tagTAVPARA ParseParaFormat(std::string_view settings, const tagTAVPARA& defaults = EmptyFormat<tagTAVPARA>());

// The first record of the markup.
Record ParseRecord(std::string_view markup, const Names& names = {});
// As stored text, with what marks it on its way to a reader.
std::string MakeStoredText(std::string_view markup, const Names& names = {});
std::string MakeStoredText(const Record& record);
// Nothing when it is damaged.
std::optional<Record> ParseStoredText(std::string_view stored);

// One record with something of everything, and tables whose spans make no sense.
std::string MakeRandomMarkup(std::mt19937& random);

}  // namespace document
