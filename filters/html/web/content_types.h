// Determines the type of a document from its address or its first bytes.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "filters/html/web/url.h"

namespace html {

// Reports whether this is a type of text, such as HTML, XHTML or plain text.
bool IsTextType(std::string_view contentType);
// Reports whether this is the type of a web archive, which contains a page and its pictures in one file.
bool IsArchiveType(std::string_view contentType);
bool IsImageType(std::string_view contentType);

// Returns the content type for the file extension in the address, or an empty string if the extension is
// unknown.
std::string_view SwagContentTypeFromUrl(const Url& url);

constexpr size_t kTypeDetectionSize = 1024;  // number of bytes that the following functions examine

enum class FileClass { kBinary = 1, kHtml, kPostScript, kPlainText };
FileClass DetectFType(std::string_view head);

// Returns the file extension for a picture format that can be displayed, such as "png" or "jpg". Otherwise,
// returns an empty string.
std::string_view GetPictureExtension(std::string_view head);

// Reports whether a document begins with one of these tags. An XML declaration and comments may precede the
// tag.
bool BeginsWithTag(std::string_view head, std::initializer_list<std::string_view> tags);
// Reports whether the document is a news feed, a sitemap or a similar list for programs. Servers send these
// as text, and they contain titles, so they could be mistaken for pages.
bool IsFeed(std::string_view head);

// Determines the content type of a document if no server has specified it.
std::string GuessContentType(const Url& url, std::string_view head);
// Reports whether a document is really plain text. Servers also use this type for pages whose file extension
// is unknown to them.
bool IsPlainText(std::string_view contentType, const Url& url, std::string_view head);

}  // namespace html
