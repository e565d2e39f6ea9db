#include "filters/kit/url_parsing.h"

#include <gtest/gtest.h>

namespace flt {
namespace {

TEST(UrlParsingTest, AcceptsAddressesAndAbsolutePaths) {
  for (const char* url : {"https://example.org/a b", "FILE:///a.html", "/usr/share/a b.html"})
    EXPECT_TRUE(IsWellFormedUrl(url)) << url;
  for (const char* url : {"a.html", "http:/a", "https://", "http://a b/", ":a", ""})
    EXPECT_FALSE(IsWellFormedUrl(url)) << url;
}

TEST(UrlParsingTest, AddsMissingSchemes) {
  for (const char* url : {"www.example.org", "localhost:8000/a", "example.org/a:b"})
    EXPECT_EQ(AddMissingScheme(url), std::string("https://") + url);
  for (const char* url : {"http://example.org", "file:a", "/usr/a.html", "~/a.html", "../a.html", ":a", ""})
    EXPECT_EQ(AddMissingScheme(url), url);
}

}  // namespace
}  // namespace flt
