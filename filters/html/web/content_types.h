// What kind of thing an address or a file holds.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "filters/html/web/url.h"

namespace html {

// XHTML is text too.
bool IsTextType(std::string_view contentType);
// Of a page that is saved with its pictures in one file.
bool IsArchiveType(std::string_view contentType);
bool IsImageType(std::string_view contentType);

// By the extension; empty when that is not known.
std::string_view SwagContentTypeFromUrl(const Url& url);

constexpr size_t kTypeDetectionSize = 1024;  // what the following look at

enum class FileClass { kBinary = 1, kHtml, kPostScript, kPlainText };
FileClass DetectFType(std::string_view head);

// "png", "jpg" and so on for the pictures that can be shown; else empty.
std::string_view GetPictureExtension(std::string_view head);

// Whether a document begins with one of these tags, behind its declaration and comments.
bool BeginsWithTag(std::string_view head, std::initializer_list<std::string_view> tags);
// News, and lists of pages for programs. Servers call them text, and they have titles as pages do.
bool IsFeed(std::string_view head);

// Of a file for which no server speaks.
std::string GuessContentType(const Url& url, std::string_view head);
// Servers call a page plain text too, when they do not know its name's extension.
bool IsPlainText(std::string_view contentType, const Url& url, std::string_view head);

}  // namespace html
