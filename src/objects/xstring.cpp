// How the text is held: made from text, copied, changed. What is asked of a text: xstring_text.cpp.
#include "objects/xstring.h"

#include <mutex>
#include <ostream>
#include <sstream>

#include "objects/xrtti.h"
#include "objects/xstring_text.h"

namespace {

// What a string without text holds in place of one.
xtext* const kUninit = reinterpret_cast<xtext*>(2);

bool isText(const void* pointer) { return reinterpret_cast<uintptr_t>(pointer) > 2; }

xtext* markerOf(const void* pointer) {
  return reinterpret_cast<uintptr_t>(pointer) == 2 ? kUninit : nullptr;
}

// The empty text is shared by all and outlives every string: one reference stays here.
xtext* emptyText() {
  alignas(xtext) static std::byte storage[sizeof(xtext)];
  static xtext* const empty = new (storage) xtext(std::string());
  empty->count.fetch_add(1, std::memory_order_relaxed);
  return empty;
}

template <class Char>
xtext* makeText(std::basic_string_view<Char> text) {
  return text.empty() ? emptyText() : new xtext(std::basic_string<Char>(text));
}

template <class Char>
xtext* makeText(const Char* text) {
  return isText(text) ? makeText(std::basic_string_view<Char>(text)) : markerOf(text);
}

template <class Char>
xtext* makePart(const Char* text, int start, int end) {
  return isText(text) ? makeText(xtextPart(std::basic_string_view<Char>(text), start, end))
                      : markerOf(text);
}

template <class Char>
xtext* joinTexts(const Char* a, const Char* b) {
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

const std::string& xtext::getNarrow() {
  if (isWide) complete();
  return narrow;
}

const std::u16string& xtext::getWide() {
  if (!isWide) complete();
  return wide;
}

void xtext::complete() {
  if (hasBoth.load(std::memory_order_acquire)) return;
  static constinit std::mutex lock;
  const std::lock_guard guard(lock);
  if (hasBoth.load(std::memory_order_relaxed)) return;
  if (isWide) {
    narrow = plat::ToUtf8(wide);
  } else {
    wide = plat::ToUtf16(narrow);
  }
  hasBoth.store(true, std::memory_order_release);
}

void xstring::release(xtext* text) {
  if (isText(text) && text->count.fetch_sub(1, std::memory_order_acq_rel) == 1) delete text;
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
  if (attach && isText(text_)) text_->count.fetch_add(1, std::memory_order_relaxed);
}

xstring::xstring(const xstring& other) : text_(other.text_) {
  if (isText(text_)) text_->count.fetch_add(1, std::memory_order_relaxed);
}

// ---- Changing

template <class Char>
void xstring::append(std::basic_string_view<Char> addition) {
  if (!isText(text_)) {
    *this = xstring(makeText(addition));
  } else if (addition.empty()) {
    return;
  } else if (text_->count.load(std::memory_order_acquire) == 1 && text_->is<Char>()) {
    text_->form<Char>() += addition;
    text_->dropOther();
  } else {
    std::basic_string<Char> text = text_->get<Char>();
    text += addition;
    *this = xstring(new xtext(std::move(text)));
  }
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
  const xstring held = other;  // it may be this string
  if (text_->isWide) {
    append(std::u16string_view(held.text_->getWide()));
  } else {
    append(std::string_view(held.text_->getNarrow()));
  }
  return *this;
}

// ---- Reading

xstring::operator const char*() const {
  if (isText(text_)) return text_->getNarrow().c_str();
  return reinterpret_cast<const char*>(text_ ? 2 : 1);
}

xstring::operator const char16_t*() const {
  if (isText(text_)) return text_->getWide().c_str();
  return reinterpret_cast<const char16_t*>(text_ ? 2 : 1);
}

const char* xstring::c_str() const { return isText(text_) ? text_->getNarrow().c_str() : ""; }
const char16_t* xstring::wide() const { return isText(text_) ? text_->getWide().c_str() : u""; }

bool xstring::IsNull() const { return !isText(text_); }
bool xstring::isUninit() const { return text_ == kUninit; }

bool xstring::IsEmpty() const {
  return !isText(text_) || (text_->isWide ? text_->wide.empty() : text_->narrow.empty());
}

int xstring::GetLength() const {
  return isText(text_) ? static_cast<int>(text_->getWide().size()) : 0;
}

uint64_t xstring::GetMBSize() const { return isText(text_) ? text_->getNarrow().size() + 1 : 0; }

__xstring_c xstring::getxstring_c_unattached() const {
  return {isText(text_) ? text_ : nullptr, static_cast<const char*>(*this),
          static_cast<const char16_t*>(*this)};
}

__xstring_c xstring::getxstring_c() const {
  if (isText(text_)) text_->count.fetch_add(1, std::memory_order_relaxed);
  return getxstring_c_unattached();
}

bool operator==(const xstring& a, const xstring& b) {
  if (a.text_ == b.text_) return true;
  if (a.IsNull() || b.IsNull()) return a.IsNull() && b.IsNull();
  return a.text_->isWide ? a.text_->wide == b.text_->getWide()
                         : a.text_->narrow == b.text_->getNarrow();
}

template <class Char>
bool xstring::equals(const Char* text) const {
  if (!isText(text)) return text_ == markerOf(text);
  return isText(text_) && text_->get<Char>() == text;
}

bool xstring::operator==(const char* text) const { return equals(text); }
bool xstring::operator==(const char16_t* text) const { return equals(text); }

std::ostream& operator<<(std::ostream& stream, const xstring& text) {
  return stream << (text.IsNull() ? "nil" : text.c_str());
}
