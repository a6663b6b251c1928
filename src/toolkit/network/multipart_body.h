// Bodies of several parts, as forms and mails have them: their headers, written and read.
//
//   btkOMPStream body;                            btkIMPStream body;
//   body.Open(&stream, "");                       body.Open(&stream, boundary);
//   body.BeginPart(headers, true);                while (body.NextPart()) {
//   body.Write(bytes, count);                       btkMPHeaders headers;
//   body.EndPart();                                 headers.Read(body);
//   body.Close(true);                               ... body.DecodeBase64(); body.Read(...); }
//
// Nothing looks whether a part that isn't encoded holds the boundary.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "toolkit/streams/base64_buffer.h"
#include "toolkit/streams/multipart.h"
#include "toolkit/streams/stream.h"

using btkMPParameters = std::map<std::string, std::string, std::less<>>;

struct btkMPHeader {
  std::string name, value;
  std::optional<btkMPParameters> parameters;  // name="value" behind it
};

// In their order. Names are compared without regard to case, but for Find.
class btkMPHeaders {
 public:
  // False when it has nothing to say, is there already, or can't be written: a line end would begin another header,
  // and a quote would end a parameter.
  bool AddHeader(std::string_view name, std::string_view value,
                 std::optional<btkMPParameters> parameters = {});
  bool ParseLine(std::string_view line);  // false without a colon
  // Up to the first line that is no header, which the empty one is. False when there was none, or too many.
  bool Read(btkIStream& from);
  void Clear() { headers_.clear(); }

  size_t Count() const { return headers_.size(); }
  const btkMPHeader& GetHeader(size_t index) const { return headers_.at(index); }
  int32_t Find(std::string_view name) const;          // -1: not there
  std::string GetValue(std::string_view name) const;  // of the first one; "" without
  btkMPParameters* GetParams(std::string_view name);  // likewise, or null

  std::string ToString() const;  // lines

 private:
  btkMPHeader* first(std::string_view name);
  bool add(std::string_view name, std::string_view value,
           std::optional<btkMPParameters> parameters);

  std::vector<btkMPHeader> headers_;
};

std::string btkMPMakeBoundary();

class btkOMPStream : public btkOStream {
 public:
  // Writes to another stream's buffer; an empty boundary becomes a new one.
  void Open(btkOStream* target, std::string_view boundary);
  const std::string& Boundary() const { return boundary_; }

  // Go out with the first part. A content type with parameters gets the boundary, too.
  void SetDocumentHeaders(btkMPHeaders headers) { documentHeaders_ = std::move(headers); }

  bool BeginPart(btkMPHeaders headers, bool isBase64);
  bool EndPart();
  bool Close(bool writesBoundary);  // the end of the last part; the target stays open

 private:
  void write(std::string_view text) { Write(text.data(), static_cast<int64_t>(text.size())); }

  std::streambuf* target_ = nullptr;
  btkBase64StreamBuf base64_;
  bool isBase64_ = false;
  std::string boundary_;
  std::optional<btkMPHeaders> documentHeaders_;  // until they are written
};

class btkIMPStream : public btkIStream {
 public:
  void Open(btkIStream* source, std::string_view boundary);
  bool
  NextPart();  // whatever of the last one wasn't read. False: there is none, or the stream is BAD
  void DecodeBase64();  // from here to the end of the part
  // Also a body without its last boundary, and a part that is no Base64.
  bool IsCut() const override {
    return (source_ && source_->IsCut()) || parts_.IsCut() || base64_.IsDamaged();
  }

 private:
  btkIStream* source_ = nullptr;
  btkIMPStreamBuf parts_;
  btkBase64StreamBuf base64_;
};
