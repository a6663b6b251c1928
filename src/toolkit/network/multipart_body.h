// Multipart bodies, as in forms and mails: writes and reads the parts and their headers. Only
// programs outside the repository use this header.
//
//   btkOMPStream body;                            btkIMPStream body;
//   body.Open(&stream, "");                       body.Open(&stream, boundary);
//   body.BeginPart(headers, true);                while (body.NextPart()) {
//   body.Write(bytes, count);                       btkMPHeaders headers;
//   body.EndPart();                                 headers.Read(body);
//   body.Close(true);                               ... body.DecodeBase64(); body.Read(...); }
//
// Writing doesn't check whether a part contains the boundary. Parts in Base64 never do.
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
  std::optional<btkMPParameters> parameters;  // name="value" after the header's value
};

// The headers of a part, in their order. All functions ignore the case of header names, except
// Find.
class btkMPHeaders {
 public:
  // Adds a header. Returns false if it has neither a value nor parameters, if the same header
  // exists already, or if it contains a line end or a parameter contains a quote, because these
  // can't be written.
  bool AddHeader(std::string_view name, std::string_view value,
                 std::optional<btkMPParameters> parameters = {});
  bool ParseLine(std::string_view line);  // returns false if the line has no colon
  // Reads headers up to an empty line, or up to the first line that isn't a header. Returns false
  // if there was none or there were too many.
  bool Read(btkIStream& from);
  void Clear() { headers_.clear(); }

  size_t Count() const { return headers_.size(); }
  const btkMPHeader& GetHeader(size_t index) const { return headers_.at(index); }
  int32_t Find(std::string_view name) const;  // -1 if not found
  // Returns the value of the first header of that name, or "".
  std::string GetValue(std::string_view name) const;
  // Returns the parameters of the first header of that name, such as name="part" in the header
  // 'Content-Disposition: form-data; name="part"'. Returns null if the header or its parameters are
  // missing.
  btkMPParameters* GetParams(std::string_view name);

  std::string ToString() const;  // the headers as they are written

 private:
  btkMPHeader* first(std::string_view name);
  bool add(std::string_view name, std::string_view value,
           std::optional<btkMPParameters> parameters);

  std::vector<btkMPHeader> headers_;
};

std::string btkMPMakeBoundary();

class btkOMPStream : public btkOStream {
 public:
  // Starts a multipart body, which is written to the buffer of `target`. `boundary` is the text
  // that separates the parts; if it is empty, a random one is made.
  void Open(btkOStream* target, std::string_view boundary);
  const std::string& Boundary() const { return boundary_; }

  // Sets the headers of the whole body, which are written before the first part. If the content
  // type has parameters, the boundary is added to them.
  void SetDocumentHeaders(btkMPHeaders headers) { documentHeaders_ = std::move(headers); }

  bool BeginPart(btkMPHeaders headers, bool isBase64);
  bool EndPart();
  bool Close(bool writesBoundary);  // ends the last part; `target` stays open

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
  // Skips the rest of the current part and goes to the next one. Returns false if there is none. If
  // that is because the data was cut off, the stream's state is also BTK_STREAM_BAD.
  bool NextPart();
  void DecodeBase64();  // until the end of the part
  // Returns true if the data was cut off, the last boundary is missing or a part isn't valid
  // Base64.
  bool IsCut() const override {
    return (source_ && source_->IsCut()) || parts_.IsCut() || base64_.IsDamaged();
  }

 private:
  btkIStream* source_ = nullptr;
  btkIMPStreamBuf parts_;
  btkBase64StreamBuf base64_;
};
