/*
 * Checks how markup trees are parsed, searched, changed, copied and written, mostly by comparing
 * the text written from a tree with an expected string. Most tests run through tables of cases,
 * whose names SCOPED_TRACE adds to a failure. The helpers below do the round trip from text to
 * tree and back, and release what the library hands out. Trees are built without a zone except in
 * the search test, and each test frees its own.
 */
#include "toolkit/documents/markup.h"

#include <gtest/gtest.h>

#include <string>

#include "toolkit/memory/memmgr.h"

namespace {

// Copies the text before html_write_free releases the array. A null result becomes "null", because
// a std::string must not be built from a null pointer.
std::string written(const html_node* node) {
  char* text = html_write(node);
  const std::string result = text ? text : "null";
  html_write_free(&text);
  return result;
}

// If parsing gives no tree, html_write answers the null node with null, so the result is "null"
// and the comparison fails readably.
std::string rewritten(htmlMode mode, const std::string& text) {
  html_node* root = html_parse_text(nullptr, mode, text);
  const std::string result = written(root);
  html_tree_free(&root);
  return result;
}

// Expected in front of XML that was read without a declaration. No line feed follows it, whereas a
// declaration that was read keeps the one behind it, as the first case of ReadsXml shows.
constexpr char kXml[] = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>";

// An open element is closed by its own end tag, by that of an element around it, or by the end of
// the text. So in "<p>a<p>b" the second P lies inside the first, and both end tags come last.
TEST(Markup, ReadsHtml) {
  const struct {
    const char* name;
    std::string text, written;  // without the root element
  } cases[] = {
      {"nothing", "", ""},
      {"a start tag closes nothing", "<p>a<p>b", "<P>a<P>b</P></P>"},
      {"an end tag closes those inside", "<ul><li>a<li>b</ul>c", "<UL><LI>a<LI>b</LI></LI></UL>c"},
      {"an end tag of nothing", "<span>a</b>b</span>", "<SPAN>ab</SPAN>"},
      {"an end tag behind another element", "<b><span>a</b>b", "<B><SPAN>ab</SPAN></B>"},
      {"an element without content", "a<br>b</br>", "a<BR>b"},
      {"attributes", "<a b=c=d e f='\"' g=\"'>\">", "<A B=\"c=d\" E F='\"' G=\"'>\"></A>"},
      {"attributes end at nonsense", "<a b==c d>", "<A></A>"},
      {"both quotes", "<a b=x'\"y'\">", "<A B=\"x'&quot;y'&quot;\"></A>"},
      {"an empty tag", "<b/>a", "<B/>a"},
      {"comments and others", "a<!-- <b> -->b<!DOCTYPE x>c", "abc"},
      {"a tag without an end", "a<b <i>c</i>", "a<I>c</I>"},
      {"a quote alone", "<a b=it's>c", "<A B=\"it's\">c</A>"},
      {"references stay", "a &lt; &#65;", "a &lt; &#65;"},
      {"what is behind the root", "a</html>b<p>c", "a"},
      {"a root of its own", "x<html>a<html>b", "a<HTML>b</HTML>"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::string whole = "<HTML>" + c.written + "</HTML>";
    EXPECT_EQ(rewritten(HTML_MODE, c.text), whole);
    // Written text must be a fixed point: reading it again may neither change it nor put a second
    // HTML root around it.
    EXPECT_EQ(rewritten(HTML_MODE, whole), whole);
  }
}

TEST(Markup, ReadsXml) {
  const struct {
    const char* name;
    std::string text, written;
  } cases[] = {
      {"its own declaration", "<?xml version='1.1'?>\n<a b=''/>",
       "<?xml version=\"1.1\"?>\n<a b=\"\"/>"},
      {"none", "<a><B c='1'>x</B></a>", std::string(kXml) + "<a><B c=\"1\">x</B></a>"},
      {"names that mean something in HTML", "<A><PARAM><P>1</P></PARAM><BR></BR></A>",
       std::string(kXml) + "<A><PARAM><P>1</P></PARAM><BR></BR></A>"},
      {"tags in character data", "<a><![CDATA[<b>]]><c>1</c></a>",
       std::string(kXml) + "<a><c>1</c></a>"},
      {"HTML", "<html><p>a</P></html>", "<HTML><P>a</P></HTML>"},
  };
  // The content outranks the requested mode. The case "HTML" yields an HTML tree although XML_MODE
  // is passed, and written XML stays XML under HTML_MODE.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(rewritten(XML_MODE, c.text), c.written);
    EXPECT_EQ(rewritten(XML_MODE, c.written), c.written);
    EXPECT_EQ(rewritten(HTML_MODE, c.written), c.written);
  }
  EXPECT_EQ(html_parse_text(nullptr, XML_MODE, {}), nullptr);
}

TEST(Markup, FindsInTheOrderOfTheText) {
  btkZone* zone = zone_create(nullptr, 0, 0);
  html_node* root = html_parse_wide(zone, u"<p id=1>a<b id=2>c</b></p><p id=3 class=X><p>");
  html_node* first = html_find(root, "p", nullptr, nullptr);
  EXPECT_STREQ(html_find_attr(first, "ID")->value, "1");
  // The first argument limits the search to its subtree. Other P elements follow in the text, but
  // none lies inside this one.
  EXPECT_EQ(html_find_next(first, first, "p", nullptr, nullptr), nullptr);
  std::string ids;
  for (html_node* node = html_find(root, "", "id", ""); node;
       node = html_find_next(root, node, "", "id", ""))
    ids += html_find_attr(node, "id")->value;
  // The order is depth first: the B with id 2 lies inside the first P and so comes before the P
  // with id 3.
  EXPECT_EQ(ids, "123");
  // Attribute names match regardless of case, but values only exactly.
  EXPECT_NE(html_find(root, nullptr, "Class", "X"), nullptr);
  EXPECT_EQ(html_find(root, nullptr, "Class", "x"), nullptr);
  // For a node below the root the call returns the pointer it was given. Only the comparison uses
  // it here.
  EXPECT_EQ(html_replace_with_text(first, "x", false), first);
  // The tree was parsed with this zone, so it is freed before the zone is destroyed.
  html_tree_free(&root);
  zone_destroy(zone);
}

TEST(Markup, ChangesAttributes) {
  html_node* node = html_node_make(nullptr, HTML_MODE, HTML_ELEMENT, "td");
  html_set_attr(node, "width", "1");
  // A null value makes an attribute without a value, which HTML writes as the bare name.
  html_set_attr(node, "Align", nullptr);
  // The new value points into the very attribute that is being set, so it must survive the release
  // of the old one.
  html_set_attr(node, "WIDTH", html_find_attr(node, "width")->value);
  EXPECT_EQ(written(node), "<TD WIDTH=\"1\" ALIGN></TD>");
  EXPECT_TRUE(html_remove_attr(node, "width"));
  EXPECT_FALSE(html_remove_attr(node, "width"));
  const char* value = "old";
  EXPECT_FALSE(html_get_attr(node, "width", &value));
  // A failed lookup must overwrite the variable with null and not leave "old" in it.
  EXPECT_EQ(value, nullptr);
  EXPECT_EQ(written(node), "<TD ALIGN></TD>");
  // Setting twice must leave one attribute with the last value. Only the ASCII letters of the name
  // change case, so the others must still match on the second call.
  for (const char* set : {"1", "2"}) html_set_attr(node, "größe", set);
  EXPECT_EQ(written(node), "<TD ALIGN GRößE=\"2\"></TD>");
  html_tree_free(&node);
}

TEST(Markup, ReplacesNodes) {
  const struct {
    const char* name;
    const char* target;
    const char* text;
    // If true, the parsed text takes the place of the target's children and the target stays;
    // otherwise it takes the place of the target itself.
    bool hasChildrenReplaced;
    const char* written;
  } cases[] = {
      {"a node", "b", "<i>x</i>y", false, "<HTML>1<I>x</I>y<P>4</P></HTML>"},
      {"its children", "b", "x", true, "<HTML>1<B>x</B><P>4</P></HTML>"},
      {"with nothing", "b", "", false, "<HTML>1<P>4</P></HTML>"},
      {"the root", "html", "x", false, "<HTML>x</HTML>"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    html_node* root = html_parse(nullptr, "1<b>2<i>3</i></b><p>4");
    html_node* target = html_find(root, c.target, nullptr, nullptr);
    // Compared before the call, because replacing the root yields a new root, which the test must
    // go on with and free.
    const bool isRoot = target == root;
    html_node* now = html_replace_with_text(target, c.text, c.hasChildrenReplaced);
    if (isRoot) root = now;
    EXPECT_EQ(written(root), c.written);
    html_tree_free(&root);
  }

  html_node* root = html_parse(nullptr, "<b>2<i>3</i></b>");
  html_node* bold = html_find(root, "b", nullptr, nullptr);
  // The replacement is a child of the node it replaces, so it must be taken out before that node
  // goes.
  html_replace(bold, html_find(root, "i", nullptr, nullptr), false);
  EXPECT_EQ(written(root), "<HTML><I>3</I></HTML>");
  html_node* added = html_node_new_child(root, HTML_ELEMENT, "u");
  // html_node_new_child has already attached the node, so adding it again is refused with null.
  EXPECT_EQ(html_node_add_child(root, added), nullptr);
  html_node* first = html_node_detach(root->children[0]);
  html_node_add_child(added, first);
  EXPECT_EQ(written(root), "<HTML><U><I>3</I></U></HTML>");
  html_tree_free(&root);
}

TEST(Markup, TurnsValues) {
  const auto turned = [](char* (*turn)(char*), std::string text) {
    char* result = turn(text.data());
    const std::string copy = result;
    // These functions return either their argument or a new string, and only the latter may be
    // freed.
    if (result != text.data()) freemem(result);
    return copy;
  };
  EXPECT_EQ(turned(html_escape, "a<\"'&>"), "a&lt;&quot;&apos;&amp;&gt;");
  // Each reference is replaced once: "&amp;amp;" becomes "&amp;" and not "&". Numeric references
  // and other spellings such as "&LT;" stay.
  EXPECT_EQ(turned(html_unescape, "&amp;amp; &#65; &LT; &gt;&"), "&amp; &#65; &LT; >&");
  char plain[] = "a b";
  EXPECT_EQ(html_escape(plain), plain);
  EXPECT_EQ(html_unescape(plain), plain);
  // "_x41_" becomes "A" and "_12_" vanishes. "_xg_", "_7 " and "__" aren't complete codes and stay
  // as they are.
  EXPECT_EQ(turned(html_decode_id, "a_x41_b_12_c_xg_ _7 __"), "aAbc_xg_ _7 __");

  html_node* root = html_parse(nullptr, "<a id=_x41_><b id=_1_>");
  // The id "_1_" decodes to nothing, so the attribute is written without a value.
  EXPECT_EQ(written(html_decode_ids(root)), "<HTML><A ID=\"A\"><B ID></B></A></HTML>");
  html_tree_free(&root);
}

// Neither the use of the stack nor the time may depend on the depth of the tree.
TEST(Markup, MayBeDeeperThanTheStack) {
  constexpr int kDepth = 200000;
  std::string text;
  for (int i = 0; i < kDepth; i++) text += "<p>";
  // No element X is open, so looking through all open elements for each of these end tags would
  // take 200000 times 200000 steps.
  for (int i = 0; i < kDepth; i++) text += "</x>";
  html_node* root = html_parse(nullptr, text);
  html_node* copy = html_tree_copy(nullptr, root);
  html_tree_free(&root);
  EXPECT_EQ(html_find(copy, "x", nullptr, nullptr), nullptr);
  // "<HTML></HTML>" has 13 characters, and each level adds the 7 of "<P></P>".
  EXPECT_EQ(written(copy).size(), 13 + 7u * kDepth);
  html_tree_free(&copy);
}

}  // namespace
