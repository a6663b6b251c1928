/*
 * Takes addresses apart, puts them together again, compares them and exchanges their paths. The
 * tables pair each input with the result that is expected, including inputs that must be refused.
 */
#include "toolkit/network/url.h"

#include <gtest/gtest.h>

namespace {

TEST(Url, Parts) {
  const struct {
    const char* text;
    const char* made;  // null: none
  } cases[] = {{"http://host", "http://host/"},
               {"HTTP://host:80//a//b/?x=1#y", "http://host/a//b/?x=1#y"},
               {"http://host?x=1", "http://host/?x=1"},
               {"http://u:p:q@host:8080", "http://u:p:q@host:8080/"},
               {"http://a@b@host:81/", "http://a@b@host:81/"},
               {"http://[::1]:8080/x", "http://[::1]:8080/x"},
               {"https://host:443/", "https://host/"},
               {"http://good/@evil", "http://good/@evil"},
               {"http://host:99999/", nullptr},
               {"http://host:http/", nullptr},
               {"http://host/a b", nullptr},
               {"http://host/a\r\nX: 1", nullptr},
               {"host/a", nullptr},
               {"//host/a", nullptr},
               {"mail://host/", nullptr},
               {"http://user@/", nullptr},
               {"http:///", nullptr}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    btkURL url;
    ASSERT_EQ(btk_url_parse(c.text, &url), c.made != nullptr);
    if (c.made) { EXPECT_EQ(btk_url_make(url), c.made); }
  }
  btkURL url;
  // A host may have 253 characters, the longest name that DNS allows in text form.
  EXPECT_TRUE(btk_url_split("http://" + std::string(253, 'a'), &url));
  EXPECT_FALSE(btk_url_split("http://" + std::string(254, 'a'), &url));
  // The text to split lies in the object that receives the parts, so it must not be overwritten
  // while it is still being read.
  url.path = "http://host/folder/file";
  EXPECT_TRUE(btk_url_split(url.path, &url));
  EXPECT_EQ(url.host + url.path, "host/folder/file");
  // Unlike btk_url_parse, btk_url_split accepts an address without a scheme.
  EXPECT_TRUE(btk_url_split("//host:81/a", &url));
  EXPECT_EQ(url.scheme + url.host + url.path, "host/a");
  // A host with colons gets brackets, which keep it apart from a port. Port 80 is left out and the
  // missing slash added.
  EXPECT_EQ(btk_url_make_http("::1", 80, "x"), "http://[::1]/x");
  EXPECT_FALSE(btk_url_split("login?next=http://host/", &url)) << "a path";
}

TEST(Url, LiesUnderAnother) {
  // Scheme, host, port and user must agree, with HOST:80 equal to host. The path must match up to
  // a boundary: "/a" covers "/a/b" and "/a?x" but not "/ab". Without a scheme, an address isn't
  // even under itself.
  const struct {
    const char *base, *url;
    bool isUnder;
  } cases[] = {
      {"http://host/a", "http://HOST:80/a/b", true}, {"http://host/a", "http://host/a", true},
      {"http://host/a/", "http://host/a/b", true},   {"http://host/a", "http://host/a?x", true},
      {"http://host/a", "http://host/ab", false},    {"http://host/a", "https://host/a", false},
      {"http://host/a", "http://u@host/a", false},   {"//host/a", "//host/a", false}};
  for (const auto& c : cases) EXPECT_EQ(btk_url_is_under(c.base, c.url), c.isUnder) << c.url;
}

TEST(Url, GetsAnotherPath) {
  std::string result;
  // In this case and the next, the result ends with a slash just when the old path did, and it
  // begins with one either way.
  EXPECT_TRUE(btk_url_replace_path("http://host:81/a", "b/", &result));
  EXPECT_EQ(result, "http://host:81/b");
  EXPECT_TRUE(btk_url_replace_path("http://host/a/", "/b/", &result));
  EXPECT_EQ(result, "http://host/b/");
  EXPECT_FALSE(btk_url_replace_path("host", "/b/", &result));
  // The same string is input and output here, and the new path is much longer than the old one.
  EXPECT_TRUE(btk_url_replace_path(result, "/" + std::string(200, 'x') + "/", &result));
  EXPECT_EQ(result, "http://host/" + std::string(200, 'x') + "/");
}

}  // namespace
