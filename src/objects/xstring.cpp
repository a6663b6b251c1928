// Constructors, changes and simple conversions of xstring. Searches and the like are in
// xstring_text.cpp.
#include "objects/xstring.h"

#include <cstring>
#include <ostream>
#include <sstream>

#include "objects/xrtti.h"
#include "objects/xstring_text.h"
#include "platform/plat/module.h"
#include "platform/plat/text.h"
#include "toolkit/core/cleanup.h"

namespace {

// The address in `text_` when a string is uninit. When a string is nil, `text_` is null.
btkStrBuf* const kUninit = reinterpret_cast<btkStrBuf*>(2);

bool isText(const void* pointer) { return reinterpret_cast<uintptr_t>(pointer) > 2; }

btkStrBuf* markerOf(const void* pointer) {
  return reinterpret_cast<uintptr_t>(pointer) == 2 ? kUninit : nullptr;
}

// Returns the buffer that all empty strings share, and adds a reference for the caller. One more
// reference keeps the buffer alive until the library is unloaded.
btkStrBuf* emptyText() {
  static btkStrBuf* const empty = [] {
    btkStrBuf* text = btkStrBuf::AllocMB(1, nullptr);
    const auto release = [](void* text) {
      if (!plat::IsProcessExiting()) static_cast<btkStrBuf*>(text)->ReleaseRef();
    };
    btk_module_register_object(release, text);
    return text;
  }();
  return empty->AddRef(nullptr, nullptr);
}

btkStrBuf* allocate(size_t size, char** text) { return btkStrBuf::AllocMB(size, text); }
btkStrBuf* allocate(size_t size, char16_t** text) { return btkStrBuf::AllocWC(size, text); }

btkStrBuf* beginModify(btkStrBuf* buffer, size_t size, char** text) {
  return buffer->BeginModifyMB(size, text, true);
}
btkStrBuf* beginModify(btkStrBuf* buffer, size_t size, char16_t** text) {
  return buffer->BeginModifyWC(size, text, true);
}

template <class Char>
btkStrBuf* makeText(std::basic_string_view<Char> text) {
  if (text.empty()) return emptyText();
  Char* copy;
  btkStrBuf* buffer = allocate((text.size() + 1) * sizeof(Char), &copy);
  if (buffer) copy[text.copy(copy, text.size())] = 0;
  return buffer;
}

template <class Char>
btkStrBuf* makeText(const Char* text) {
  return isText(text) ? makeText(std::basic_string_view<Char>(text)) : markerOf(text);
}

template <class Char>
btkStrBuf* makePart(const Char* text, int start, int end) {
  return isText(text) ? makeText(xtextPart(std::basic_string_view<Char>(text), start, end))
                      : markerOf(text);
}

template <class Char>
btkStrBuf* joinTexts(const Char* a, const Char* b) {
  if (!isText(a) && !isText(b)) return nullptr;
  std::basic_string<Char> text;
  if (isText(a)) text += a;
  if (isText(b)) text += b;
  return makeText(std::basic_string_view<Char>(text));
}

std::u16string toUtf16(const std::wstring& text) {
  std::u16string units;
  for (const wchar_t character : text) {
    const auto code = static_cast<uint32_t>(character);
    if (code < 0x10000) {
      units += static_cast<char16_t>(code);
    } else {
      units += static_cast<char16_t>(0xD7C0 + (code >> 10));
      units += static_cast<char16_t>(0xDC00 + (code & 0x3FF));
    }
  }
  return units;
}

}  // namespace

// ---- The shared text

template <>
const char* xstring::as() const {
  const char* text;
  text_->GetData(&text, nullptr);
  return text;
}
template <>
const char16_t* xstring::as() const {
  const char16_t* text;
  text_->GetData(nullptr, &text);
  return text;
}

void xstring::release(btkStrBuf* text) {
  if (isText(text)) text->ReleaseRef();
}

void xstring_c_release(__xstring_c* text) {
  const xstring last(*text, false);
  *text = xstring().getxstring_c_unattached();
}

// ---- Making

const xrtti& xstring::rtti() {
  static constexpr xrttibasic type("string");
  return type;
}

xstring xstring::uninit() { return xstring(kUninit); }

xstring::xstring(const char* text) : text_(makeText(text)) {}
xstring::xstring(const char16_t* text) : text_(makeText(text)) {}
xstring::xstring(const char* text, int count) : text_(makePart(text, 0, count)) {}
xstring::xstring(const char16_t* text, int count) : text_(makePart(text, 0, count)) {}
xstring::xstring(const char* text, int start, int end) : text_(makePart(text, start, end)) {}
xstring::xstring(const char16_t* text, int start, int end) : text_(makePart(text, start, end)) {}
xstring::xstring(const char* a, const char* b) : text_(joinTexts(a, b)) {}
xstring::xstring(const char16_t* a, const char16_t* b) : text_(joinTexts(a, b)) {}
xstring::xstring(const xstring& a, const char* b)
    : text_(joinTexts(static_cast<const char*>(a), b)) {}
xstring::xstring(const xstring& a, const char16_t* b)
    : text_(joinTexts(static_cast<const char16_t*>(a), b)) {}
xstring::xstring(const std::stringstream& stream)
    : text_(makeText(std::string_view(stream.str().c_str()))) {}
xstring::xstring(const std::wstringstream& stream)
    : text_(makeText(std::u16string_view(toUtf16(stream.str()).c_str()))) {}

xstring xstring::inLocale(const char* text, bool* isOutside) {
  if (!isText(text) || plat::IsUtf8(text)) return text;
  if (isOutside) *isOutside = true;
  return "<<<OUT OF LOCALE>>>";
}

xstring xstring::inLocale(const char16_t* text, bool* isOutside) {
  if (!isText(text)) return text;
  const std::string narrow = plat::ToUtf8(text);
  if (plat::IsUtf8(narrow) && plat::ToUtf16(narrow) == text) return text;
  if (isOutside) *isOutside = true;
  return u"<<<OUT OF LOCALE>>>";
}

xstring::xstring(const __xstring_c& text, bool attach)
    : text_(text.buffer ? text.buffer : markerOf(text.narrow)) {
  if (attach && isText(text_)) text_->AddRef(nullptr, nullptr);
}

xstring::xstring(const xstring& other) : text_(other.text_) {
  if (isText(text_)) text_->AddRef(nullptr, nullptr);
}

// ---- Changing

template <class Char>
void xstring::append(std::basic_string_view<Char> addition) {
  if (!isText(text_)) {
    text_ = makeText(addition);
    return;
  }
  if (addition.empty()) return;
  const std::basic_string_view<Char> before = as<Char>();
  const bool isOwnPart = addition.data() >= before.data() && addition.data() < before.end();
  const xstring held = isOwnPart ? *this : xstring();  // keeps the part until it is copied
  const size_t length = before.size();
  Char* text;
  btkStrBuf* changed = beginModify(text_, (length + addition.size() + 1) * sizeof(Char), &text);
  if (!changed) return;
  text_ = changed;
  text[length + addition.copy(text + length, addition.size())] = 0;
}

xstring& xstring::operator+=(const char* text) {
  if (isText(text)) append(std::string_view(text));
  return *this;
}

xstring& xstring::operator+=(const char16_t* text) {
  if (isText(text)) append(std::u16string_view(text));
  return *this;
}

xstring& xstring::operator+=(char character) {
  if (character) append(std::string_view(&character, 1));
  return *this;
}

xstring& xstring::operator+=(char16_t character) {
  if (character) append(std::u16string_view(&character, 1));
  return *this;
}

xstring& xstring::operator+=(const xstring& other) {
  if (!isText(other.text_)) return *this;
  if (!isText(text_)) return *this = other;
  if (text_->IsWide()) {
    append(std::u16string_view(other.wide()));
  } else {
    append(std::string_view(other.c_str()));
  }
  return *this;
}

// ---- Reading

xstring::operator const char*() const {
  return isText(text_) ? as<char>() : reinterpret_cast<const char*>(text_ ? 2 : 1);
}
xstring::operator const char16_t*() const {
  return isText(text_) ? as<char16_t>() : reinterpret_cast<const char16_t*>(text_ ? 2 : 1);
}

const char* xstring::c_str() const { return isText(text_) ? as<char>() : ""; }
const char16_t* xstring::wide() const { return isText(text_) ? as<char16_t>() : u""; }

bool xstring::IsNull() const { return !isText(text_); }
bool xstring::isUninit() const { return text_ == kUninit; }

bool xstring::IsEmpty() const {
  return !isText(text_) || (text_->IsWide() ? *as<char16_t>() == 0 : *as<char>() == 0);
}

int xstring::GetLength() const { return static_cast<int>(std::u16string_view(wide()).size()); }

uint64_t xstring::GetMBSize() const { return isText(text_) ? strlen(as<char>()) + 1 : 0; }

__xstring_c xstring::getxstring_c_unattached() const {
  return {isText(text_) ? text_ : nullptr, static_cast<const char*>(*this),
          static_cast<const char16_t*>(*this)};
}

__xstring_c xstring::getxstring_c() const {
  if (isText(text_)) text_->AddRef(nullptr, nullptr);
  return getxstring_c_unattached();
}

bool operator==(const xstring& a, const xstring& b) {
  if (a.text_ == b.text_) return true;
  if (a.IsNull() || b.IsNull()) return a.IsNull() && b.IsNull();
  return a.text_->IsWide() ? std::u16string_view(a.wide()) == b.wide()
                           : strcmp(a.c_str(), b.c_str()) == 0;
}

template <class Char>
bool xstring::equals(const Char* text) const {
  if (!isText(text)) return text_ == markerOf(text);
  return isText(text_) && std::basic_string_view<Char>(as<Char>()) == text;
}

bool xstring::operator==(const char* text) const { return equals(text); }
bool xstring::operator==(const char16_t* text) const { return equals(text); }

std::ostream& operator<<(std::ostream& stream, const xstring& text) {
  return stream << (text.IsNull() ? "nil" : text.c_str());
}
