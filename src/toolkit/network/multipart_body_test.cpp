/*
 * Tests the headers on their own, then whole bodies in both directions against Python's email
 * package, then bodies that were cut off or damaged. The streams work on string buffers in memory.
 * Only the mail that Python is to read goes through a file, and its output comes back through
 * outputOf.
 */
#include "toolkit/network/multipart_body.h"

#include <gtest/gtest.h>

#include <sstream>

#include "platform/plat/test_folder.h"
#include "toolkit/network/test_output.h"

namespace {

// The shift binds tighter than the exclusive or. At 300 this is 2100 ^ 1 = 2101, which leaves 53
// in a byte. The product alone would repeat after 256 bytes; the shifted part makes neighbouring
// blocks differ, so a lost or swapped block shows.
std::string bytes(size_t count) {
  std::string text(count, 0);
  for (size_t i = 0; i < count; i++) text[i] = static_cast<char>(i * 7 ^ i >> 8);
  return text;
}

// Parses a line and writes it back. Values come back in quotes, and a quote inside one as %22. A
// semicolon within quotes belongs to the value, and a missing last quote is tolerated. Names
// without an equals sign at the end are dropped.
TEST(MultipartHeaders, Lines) {
  const struct {
    const char *line, *written;
  } cases[] = {
      {"Content-Type: multipart/form-data; boundary=\"xyz\"; charset=utf-8",
       "Content-Type: multipart/form-data; boundary=\"xyz\"; charset=\"utf-8\"\r\n"},
      {"Content-Disposition: form-data; name; other", "Content-Disposition: form-data\r\n"},
      {"Content-Disposition: form-data; name; size=3",
       "Content-Disposition: form-data; name; size=\"3\"\r\n"},
      {"a: b; c=\"d;e\"; f=\"g", "a: b; c=\"d;e\"; f=\"g\"\r\n"},
      {"a: b; c=it\"s.txt; d=e", "a: b; c=\"it%22s.txt\"; d=\"e\"\r\n"},
      {"a:b", "a: b\r\n"},
      {"a:", ""},
  };
  for (const auto& c : cases) {
    btkMPHeaders headers;
    // This holds for `a:` too, although nothing is stored for it.
    EXPECT_TRUE(headers.ParseLine(c.line));
    EXPECT_EQ(headers.ToString(), c.written);
  }
  EXPECT_FALSE(btkMPHeaders().ParseLine("no header"));
}

TEST(MultipartHeaders, AreAddedOnceAndCantHoldOthers) {
  btkMPHeaders headers;
  EXPECT_TRUE(headers.AddHeader("Type", "a"));
  EXPECT_FALSE(headers.AddHeader("type", "a"));
  // Another value under the same name is a second header, not a duplicate.
  EXPECT_TRUE(headers.AddHeader("type", "b"));
  EXPECT_EQ(headers.GetValue("TYPE"), "a");
  // Find compares the case, so it passes over "Type" at index 0, while GetValue above finds that
  // one first.
  EXPECT_EQ(headers.Find("type"), 1);
  EXPECT_FALSE(headers.AddHeader("x", "1\r\ny: 2"));
  // Written as it is, this value would close its quotes and add a parameter `b`.
  EXPECT_FALSE(headers.AddHeader("x", "1", btkMPParameters{{"name", "a\"; b=\"c"}}));
  EXPECT_EQ(headers.Count(), 2u);
}

TEST(MultipartHeaders, WithoutEndArentRead) {
  std::string text;
  for (int i = 0; i < 2000; i++) text += "a: b\r\n";
  // The first text exceeds the limit of 1000 lines, the second the limit of 65536 characters in
  // one line. The equal headers are stored just once, so it is the lines that count, not the
  // stored headers.
  for (const std::string& each : {text, "a: " + std::string(100000, 'x')}) {
    std::stringbuf buffer(each);
    btkIStream stream;
    stream.Attach(&buffer, btkAsciiSerializer::Instance());
    EXPECT_FALSE(btkMPHeaders().Read(stream));
  }
}

TEST(MultipartBody, PythonReadsWhatWeWrite) {
  std::stringbuf buffer;
  btkOStream target;
  target.Attach(&buffer, btkAsciiSerializer::Instance());
  btkOMPStream body;
  body.Open(&target, "");
  EXPECT_EQ(body.Boundary().size(), 40u);
  btkMPHeaders document, part;
  // The boundary is added only to a content type that has parameters. Without the charset, Python
  // wouldn't learn the boundary.
  document.AddHeader("Content-Type", "multipart/mixed", btkMPParameters{{"charset", "utf-8"}});
  body.SetDocumentHeaders(document);
  part.AddHeader("Content-Disposition", "attachment", btkMPParameters{{"filename", "a b.bin"}});
  // 10000 leaves a remainder of 1 when divided by 3, so the Base64 text ends with padding.
  const std::string text = bytes(10000);
  EXPECT_TRUE(body.BeginPart(part, true));
  body.Write(text.data(), 10000);
  EXPECT_TRUE(body.EndPart());
  EXPECT_TRUE(body.BeginPart({}, false));
  // Python has to return this line end as part of the text, because BeginPart and Close write
  // another one that belongs to the boundary.
  body << "plain\r\n";
  EXPECT_TRUE(body.Close(true));

  const TestFolder folder;
  // The script flushes its text output before it writes to the underlying buffer. Otherwise the
  // bytes could come before the names.
  const std::string result =
      outputOf({"/usr/bin/python3", "-c",
                "import email, sys\n"
                "parts = email.message_from_bytes(open(sys.argv[1], 'rb').read()).get_payload()\n"
                "sys.stdout.write(parts[0].get_filename() + '|' + parts[1].get_payload() + '|')\n"
                "sys.stdout.flush()\n"
                "sys.stdout.buffer.write(parts[0].get_payload(decode=True))\n",
                folder.write("mail", buffer.str())});
  // Compares with == so that a failure prints 100 characters instead of the whole binary text.
  EXPECT_TRUE(result == "a b.bin|plain\r\n|" + text) << result.substr(0, 100);
}

TEST(MultipartBody, WeReadWhatPythonWrites) {
  // The Python expression for the attachment gives the same values as bytes(10000). The SMTP
  // policy makes line ends of two characters.
  std::stringbuf buffer(outputOf(
      {"/usr/bin/python3", "-c",
       "import sys\n"
       "from email.message import EmailMessage\n"
       "from email.policy import SMTP\n"
       "mail = EmailMessage(policy=SMTP)\n"
       "mail.set_content('first\\n--not a boundary\\n')\n"
       "mail.add_attachment(bytes(i * 7 & 255 ^ i >> 8 & 255 for i in range(10000)),\n"
       "    maintype='application', subtype='octet-stream', filename='a long name ' * 8 + '.bin')\n"
       "sys.stdout.buffer.write(mail.as_bytes())\n"}));
  btkIStream source;
  source.Attach(&buffer, btkAsciiSerializer::Instance());
  btkMPHeaders mail;
  // Reading the mail's headers leaves the buffer at the start of the body, where `body` goes on.
  ASSERT_TRUE(mail.Read(source));
  const btkMPParameters* type = mail.GetParams("content-type");
  ASSERT_TRUE(type);

  btkIMPStream body;
  body.Open(&source, type->at("boundary"));
  ASSERT_TRUE(body.NextPart());
  btkMPHeaders first, second;
  EXPECT_TRUE(first.Read(body));
  // A line that merely begins with two hyphens doesn't end the part.
  EXPECT_EQ(readAll(body), "first\r\n--not a boundary\r\n");
  ASSERT_TRUE(body.NextPart());
  EXPECT_TRUE(second.Read(body));
  EXPECT_EQ(second.GetValue("content-transfer-encoding"), "base64");
  EXPECT_EQ(second.GetValue("content-disposition"), "attachment");
  body.DecodeBase64();
  EXPECT_TRUE(readAll(body) == bytes(10000));
  EXPECT_FALSE(body.NextPart());
}

// Tells a body that was cut off from a single damaged part. Without a complete last boundary the
// stream stays bad after the part. Data behind the Base64 padding makes only that part bad, and
// the state after it is the normal end.
TEST(MultipartBody, ABodyThatWasCutIsBad) {
  const std::string part = "--b\r\ncontent-transfer-encoding: BASE64\r\n\r\n";
  const struct {
    const char* name;
    std::string body;
    uint32_t state, end;  // states of the stream within the part and after it
  } cases[] = {
      {"whole", part + "YWJj\r\n--b--", BTK_STREAM_END, BTK_STREAM_END},
      {"without its last boundary", part + "YWJj\r\n", BTK_STREAM_BAD, BTK_STREAM_BAD},
      {"cut in the last boundary", part + "YWJj\r\n--b", BTK_STREAM_BAD, BTK_STREAM_BAD},
      {"damaged part", part + "YWJjZA==ZWZn\r\n--b--", BTK_STREAM_BAD, BTK_STREAM_END},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::stringbuf buffer(c.body);
    btkIStream source;
    source.Attach(&buffer, btkAsciiSerializer::Instance());
    btkIMPStream body;
    body.Open(&source, "b");
    ASSERT_TRUE(body.NextPart());
    btkMPHeaders().Read(body);
    body.DecodeBase64();
    // The state tells something about the part only after it has been read to its end.
    readAll(body);
    EXPECT_EQ(body.State(), c.state);
    EXPECT_FALSE(body.NextPart());
    EXPECT_EQ(body.State(), c.end);
  }
}

}  // namespace
