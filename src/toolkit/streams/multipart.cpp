#include "toolkit/streams/multipart.h"

namespace {

constexpr size_t kPiece = 4096;

}  // namespace

void btkIMPStreamBuf::Attach(std::streambuf* device, std::string_view boundary) {
  device_ = device;
  boundary_.assign("--").append(boundary);
  place_ = device ? Place::InPart : Place::AtEnd;
  isLineStart_ = true;
  isCut_ = false;
  held_.clear();
  setg(nullptr, nullptr, nullptr);
}

bool btkIMPStreamBuf::NextPart() {
  while (place_ == Place::InPart) takeLine();
  setg(nullptr, nullptr, nullptr);
  if (place_ == Place::AtEnd) return false;
  place_ = Place::InPart;
  return true;
}

std::streambuf::int_type btkIMPStreamBuf::underflow() {
  if (gptr() < egptr()) return traits_type::to_int_type(*gptr());
  do {
    area_.clear();
    if (place_ != Place::InPart) return traits_type::eof();
    takeLine();
  } while (area_.empty());
  setg(area_.data(), area_.data(), area_.data() + area_.size());
  return traits_type::to_int_type(*gptr());
}

// Reads up to the next line end into `piece_`, but at most kPiece bytes. Returns false at the end
// of the data.
bool btkIMPStreamBuf::readPiece() {
  piece_.clear();
  while (piece_.size() < kPiece && !piece_.ends_with('\n')) {
    const int_type c = device_->sbumpc();
    if (traits_type::eq_int_type(c, traits_type::eof())) break;
    piece_ += traits_type::to_char_type(c);
  }
  return !piece_.empty();
}

// Reads the next line, or a piece of a long one. Everything that certainly belongs to the present
// part goes into `area_`. A line end is held back, since it belongs to the boundary if one follows.
void btkIMPStreamBuf::takeLine() {
  area_ = held_;
  held_.clear();
  if (!readPiece()) {
    place_ = Place::AtEnd;
    isCut_ = true;
    return;
  }
  if (isLineStart_ && isBoundary()) {
    area_.clear();
    return;
  }
  area_ += piece_;
  isLineStart_ = piece_.ends_with('\n');
  // Hold back the line end, which is a line feed with or without a CR before it: if a boundary
  // follows, the line end belongs to that. A CR at the end is held back, too: its line feed may
  // follow in the next piece.
  const size_t end = area_.size() - isLineStart_;
  const size_t begin = end > 0 && area_[end - 1] == '\r' ? end - 1 : end;
  held_ = area_.substr(begin);
  area_.resize(begin);
}

// Returns whether the line in `piece_` is a boundary between parts. A line that continues with
// other characters is no boundary here, but that of a message inside this part.
bool btkIMPStreamBuf::isBoundary() {
  if (!piece_.starts_with(boundary_)) return false;
  const std::string_view rest = std::string_view(piece_).substr(boundary_.size());
  const bool isLast = rest.starts_with("--");
  if (!isLast && rest.find_first_not_of(" \t\r\n") != rest.npos) return false;
  isCut_ = !isLast && !rest.ends_with('\n');
  place_ = isLast || isCut_ ? Place::AtEnd : Place::AtBoundary;
  isLineStart_ = true;
  return true;
}
