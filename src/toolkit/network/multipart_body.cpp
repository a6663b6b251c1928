/*
 * Parses and writes the headers of multipart bodies and moves a stream from part to part. Both
 * stream classes do this by changing the buffer that they are attached to: `target_` or `parts_`
 * for boundaries, headers and plain parts, with `base64_` put on top of it while a Base64 part is
 * written or read. A writer calls Open, BeginPart for a part, and at last Close. A reader calls
 * Open, NextPart, reads the headers of the part, and calls DecodeBase64 only after that. Header
 * lines that are read reach `headers_` through ParseLine and `add`, which AddHeader uses too.
 */
#include "toolkit/network/multipart_body.h"

#include <algorithm>
#include <random>

#include "toolkit/network/http_text.h"

namespace {

constexpr size_t kChunk = 4096;
constexpr size_t kLongestLine = 64 << 10, kMostHeaders = 1000;  // limits for untrusted input

bool isSame(std::string_view a, std::string_view b) { return httpLowered(a) == httpLowered(b); }

bool isOneLine(std::string_view text) {
  // The length is given because the literal contains a zero byte, at which a conversion from a C
  // string would stop.
  return text.find_first_of(std::string_view("\r\n\0", 3)) == text.npos;
}

std::string_view withoutBlanks(std::string_view text) {
  // For a text of nothing but blanks the search returns npos, and substr would throw. The minimum
  // makes the result empty instead.
  return text.substr(std::min(text.find_first_not_of(" \t\r\n\f\v"), text.size()));
}

// Parses what follows the first semicolon of a header. Every round consumes an equals sign, so the
// loop ends. A name reaches up to the next equals sign, even across a semicolon: `name; size=3`
// gives one parameter called `name; size` with the value 3. If a name occurs twice, the last value
// stays.
btkMPParameters parametersOf(std::string_view text) {
  btkMPParameters parameters;
  for (;;) {
    text = withoutBlanks(text);
    if (text.find('=') == text.npos) return parameters;
    const std::string name(httpTakeUntil(&text, '='));
    if (text.starts_with('"')) {
      text.remove_prefix(1);
      parameters[name] = httpTakeUntil(&text, '"');
      text.remove_prefix(std::min<size_t>(text.size(), 1));  // the semicolon
    } else {
      parameters[name] = httpTakeUntil(&text, ';');
    }
  }
}

}  // namespace

// ---- Headers

btkMPHeader* btkMPHeaders::first(std::string_view name) {
  const auto found = std::find_if(headers_.begin(), headers_.end(),
                                  [&](const auto& header) { return isSame(header.name, name); });
  return found == headers_.end() ? nullptr : &*found;
}

bool btkMPHeaders::AddHeader(std::string_view name, std::string_view value,
                             std::optional<btkMPParameters> parameters) {
  // Only this path refuses quotes. Headers that were read go straight to `add`, and ToString
  // replaces their quotes.
  for (const auto& [key, text] : parameters.value_or(btkMPParameters())) {
    if (text.find('"') != text.npos) return false;
  }
  return add(name, value, std::move(parameters));
}

bool btkMPHeaders::add(std::string_view name, std::string_view value,
                       std::optional<btkMPParameters> parameters) {
  if (!parameters && (value.empty() || value == GetValue(name))) return false;
  if (!isOneLine(name) || !isOneLine(value)) return false;
  for (const auto& [key, text] : parameters.value_or(btkMPParameters())) {
    if (!isOneLine(key) || !isOneLine(text)) return false;
  }
  headers_.push_back({std::string(name), std::string(value), std::move(parameters)});
  return true;
}

bool btkMPHeaders::ParseLine(std::string_view line) {
  if (line.find(':') == line.npos) return false;
  const std::string_view name = httpTakeUntil(&line, ':');
  line = withoutBlanks(line);
  const bool hasParameters = line.find(';') != line.npos;
  const std::string_view value = httpTakeUntil(&line, ';');
  // The result of `add` is ignored: `a:` is a header line, but has no value and isn't stored.
  // Reading goes on after it.
  add(name, value, hasParameters ? std::optional(parametersOf(line)) : std::nullopt);
  return true;
}

bool btkMPHeaders::Read(btkIStream& from) {
  using Traits = std::streambuf::traits_type;
  std::streambuf* buffer = from.InputBuffer();
  for (size_t lines = 0; from && lines < kMostHeaders; lines++) {
    std::string line;
    for (int c = buffer->sbumpc(); c != Traits::eof(); c = buffer->sbumpc()) {
      // `line` includes its continuations, so many short folded lines reach the limit as well.
      if (line.size() == kLongestLine) return false;
      if (c != '\n') {
        line += Traits::to_char_type(c);
        continue;
      }
      // This happens for each piece of a folded line. A carriage return left in the middle would
      // make `add` refuse the header.
      if (line.ends_with('\r')) line.pop_back();
      // A line that begins with a blank continues the previous line.
      if (line.empty() || (buffer->sgetc() != ' ' && buffer->sgetc() != '\t')) break;
    }
    // An empty line and the end of the data both stop here, because neither has a colon. The line
    // that stops the loop has been consumed.
    if (!ParseLine(line)) return !headers_.empty();
  }
  return false;
}

int32_t btkMPHeaders::Find(std::string_view name) const {
  const auto found = std::find_if(headers_.begin(), headers_.end(),
                                  [&](const auto& header) { return header.name == name; });
  return found == headers_.end() ? -1 : static_cast<int32_t>(found - headers_.begin());
}

std::string btkMPHeaders::GetValue(std::string_view name) const {
  const btkMPHeader* header = const_cast<btkMPHeaders*>(this)->first(name);
  return header ? header->value : "";
}

// The result points into `headers_`, so it is invalid after headers are added or cleared.
// BeginPart changes the parameters through it.
btkMPParameters* btkMPHeaders::GetParams(std::string_view name) {
  btkMPHeader* header = first(name);
  return header && header->parameters ? &*header->parameters : nullptr;
}

std::string btkMPHeaders::ToString() const {
  std::string text;
  for (const btkMPHeader& header : headers_) {
    text += header.name + ": " + header.value;
    for (const auto& [name, value] : header.parameters.value_or(btkMPParameters())) {
      text += "; " + name + "=\"";
      // Headers that were read may contain quotes, which would end the parameter. Browsers write
      // them as %22.
      for (const char c : value) text += c == '"' ? "%22" : std::string(1, c);
      text += '"';
    }
    text += "\r\n";
  }
  return text;
}

// ---- Writing

std::string btkMPMakeBoundary() {
  // An equals sign can occur in the boundary, so it needs the quotes that ToString puts around
  // parameters.
  constexpr std::string_view kCharacters =
      "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789.-_=";
  std::random_device random;
  std::uniform_int_distribution<size_t> index(0, kCharacters.size() - 1);
  std::string boundary(40, 0);
  for (char& c : boundary) c = kCharacters[index(random)];
  return boundary;
}

void btkOMPStream::Open(btkOStream* target, std::string_view boundary) {
  target_ = target->OutputBuffer();
  boundary_ = boundary.empty() ? btkMPMakeBoundary() : boundary;
  documentHeaders_.reset();
  isBase64_ = false;
  Attach(target_, btkAsciiSerializer::Instance());
}

// Ends the previous part itself, so a call of EndPart in between is optional. `headers` is a copy,
// so the encoding added here doesn't reach the caller's object.
bool btkOMPStream::BeginPart(btkMPHeaders headers, bool isBase64) {
  EndPart();
  if (documentHeaders_) {
    btkMPParameters* type = documentHeaders_->GetParams("content-type");
    const auto isBoundary = [](const auto& each) { return isSame(each.first, "boundary"); };
    if (type && std::none_of(type->begin(), type->end(), isBoundary))
      (*type)["boundary"] = boundary_;
    write(documentHeaders_->ToString());
    documentHeaders_.reset();
  }
  if (isBase64) headers.AddHeader("content-transfer-encoding", "BASE64");
  // The first line end belongs to the boundary, not to the previous part. After the document
  // headers it is also the empty line that ends them. All this must be written before `base64_` is
  // attached, or it would be encoded too.
  write("\r\n--" + boundary_ + "\r\n" + headers.ToString() + "\r\n");
  isBase64_ = isBase64;
  if (isBase64) {
    base64_.Attach(target_, kChunk);
    Attach(&base64_, nullptr);
  }
  return !!*this;
}

bool btkOMPStream::EndPart() {
  // After one call `isBase64_` is false, so Close can follow EndPart without finishing the encoder
  // twice.
  if (isBase64_ && !base64_.Finish()) SetState(BTK_STREAM_BAD);
  isBase64_ = false;
  Attach(target_, nullptr);
  return !!*this;
}

bool btkOMPStream::Close(bool writesBoundary) {
  EndPart();
  if (writesBoundary) write("\r\n--" + boundary_ + "--\r\n");
  return !!Flush();
}

// ---- Reading

void btkIMPStream::Open(btkIStream* source, std::string_view boundary) {
  source_ = source;
  parts_.Attach(source->InputBuffer(), boundary);
  base64_.Release();
  Attach(&parts_, btkAsciiSerializer::Instance());
}

bool btkIMPStream::NextPart() {
  const bool isThere = parts_.NextPart();
  // Takes the decoder of the previous part away, because the headers of the next one are plain
  // text.
  base64_.Release();
  Attach(&parts_, Serializer());
  if (!isThere) SetState(BTK_STREAM_END);
  // The parts were read directly from the buffer of `source_`. So `source_` doesn't know yet that
  // the data has ended, and has to be told.
  if (!isThere && source_->IsCut()) source_->SetState(BTK_STREAM_END);
  return isThere;
}

void btkIMPStream::DecodeBase64() {
  base64_.Attach(&parts_, kChunk);
  Attach(&base64_, nullptr);
}
