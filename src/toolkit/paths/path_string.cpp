#include "toolkit/paths/path_string.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/plat/text.h"

using View = std::u16string_view;

namespace {

constexpr size_t kLongest = 32767;     // in UTF-16 units, since positions have 16 bits
constexpr size_t kDeepest = 63;        // number of names in a path
constexpr size_t kLongFormFrom = 247;  // length of the text

constexpr View kLong = u"\\\\?\\";
constexpr View kLongServer = u"\\\\?\\UNC";

bool isSeparator(char16_t unit) { return unit == '\\' || unit == '/'; }
bool isLetter(char16_t unit) {
  return ('A' <= unit && unit <= 'Z') || ('a' <= unit && unit <= 'z');
}
bool endsInDot(View text) { return text.ends_with(u'.') || text.ends_with(u' '); }

size_t countSeparators(View text) {
  return std::find_if_not(text.begin(), text.end(), isSeparator) - text.begin();
}

bool beginsWithDrive(View text) { return text.size() > 1 && isLetter(text[0]) && text[1] == ':'; }

// Removes the next name from the start of the text, with the separators before it, and returns it.
// Returns "" at the end.
View takeName(View* text) {
  text->remove_prefix(countSeparators(*text));
  const size_t length = std::find_if(text->begin(), text->end(), isSeparator) - text->begin();
  const View name = text->substr(0, length);
  text->remove_prefix(length);
  return name;
}

}  // namespace

class btkFSParser {
 public:
  // Turns a text into a path. Returns false if the text isn't a valid path; `result` is then
  // unchanged.
  static bool parse(View text, btkFSString* result) {
    btkFSParser parser;
    if (!parser.classify(text) || parser.out_.size() > kLongest) return false;
    btkFSString path;
    if (!parser.out_.empty()) {
      parser.parts_.length = static_cast<int16_t>(parser.out_.size());
      path.parts_ = parser.parts_;
      path.flags_ = parser.flags_;
      path.wide_ = std::move(parser.out_);
      path.narrow_ = plat::ToUtf8(path.wide_);
    }
    *result = std::move(path);
    return true;
  }

 private:
  struct Component {
    size_t begin;  // position of the separator before the name
    bool needsLongForm;
    bool isAboveRoot;
  };

  bool classify(View text) {
    if (text.empty()) return true;
    const size_t separators = countSeparators(text);
    if (separators == 1) return addRooted(text);
    if (separators > 1) {
      const bool isSpecial =
          separators == 2 && text.size() > 2 && (text[2] == '?' || text[2] == '.');
      return isSpecial ? addLong(text) : addServer(text) && addPrefix();
    }
    if (text.starts_with(u"file:")) return addAddress(text.substr(5));
    if (text.size() > 1 && text[1] == ':') return addDrive(text) && addPrefix();
    return addComponents(text);
  }

  // Parses a path with the prefix "\\?\", such as "\\?\C:\x" or "\\?\UNC\server\share\x", and
  // stores it in `out_`. Returns false if it isn't valid.
  bool addLong(View text) {
    if (text[2] == '.' || text.size() < 4 || !isSeparator(text[3])) return false;
    isLiteral_ = true;
    text.remove_prefix(4);
    if (text.size() > 3 && text.starts_with(u"UNC") && isSeparator(text[3])) {
      out_ = kLongServer;
      return addServer(text.substr(3));
    }
    out_ = kLong;
    return beginsWithDrive(text) && addDrive(text);
  }

  bool addAddress(View text) {
    const size_t separators = countSeparators(text);
    const View rest = text.substr(separators);
    if (beginsWithDrive(rest)) return addDrive(rest) && addPrefix();
    if (separators == 2) return addServer(rest) && addPrefix();
    return separators == 0 && addComponents(rest);
  }

  bool addServer(View text) {
    const View server = takeName(&text);
    const View share = takeName(&text);
    if (server.empty() || server[0] == '?' || server[0] == '.') return false;
    out_ += isLiteral_ ? u"\\" : u"\\\\";
    parts_.server = here();
    out_ += server;
    if (share.empty()) return out_.size() <= kLongest;
    out_ += '\\';
    parts_.drive = here();
    out_ += share;
    return addRooted(text);
  }

  bool addDrive(View text) {
    parts_.drive = here();
    out_ += text.substr(0, 2);
    text.remove_prefix(2);
    return !text.empty() && isSeparator(text[0]) ? addRooted(text) : addComponents(text);
  }

  bool addRooted(View text) {
    parts_.root = here();
    out_ += '\\';
    return addComponents(text);
  }

  bool addComponents(View text) {
    const size_t first = out_.size();
    const bool isGiven = !text.empty();
    parts_.first = here();
    std::vector<Component> components;
    for (View name; !(name = takeName(&text)).empty();) {
      const bool isUp = !isLiteral_ && name == u"..";
      if (!isLiteral_ && name == u".") continue;
      if (isUp && !components.empty() && !components.back().isAboveRoot) {
        out_.resize(components.back().begin);
        components.pop_back();
        continue;
      }
      const bool isDots = name == u"." || name == u"..";
      components.push_back({out_.size(), !isDots && endsInDot(name), isUp});
      if (components.size() > kDeepest) return false;
      if (out_.size() > first) out_ += '\\';
      out_ += name;
      if (out_.size() > kLongest) return false;
    }
    if (out_.empty() && isGiven) {  // "sub/.." means the current folder
      out_ = u".";
      parts_.name = 0;
      return true;
    }
    if (!components.empty()) {
      const size_t begin = components.back().begin;
      parts_.name = static_cast<int16_t>(begin > first ? begin + 1 : begin);
    }
    // The result may begin with a name that looks like a drive or an address, as in "sub/../C:".
    // Put the current folder in front, so that it remains a name.
    if (first == 0 && (out_.find(u':') == 1 || out_.starts_with(u"file:"))) {
      out_.insert(0, u".\\");
      parts_.first += 2;
      parts_.name += 2;
    }
    const auto any = [&](bool Component::*what) {
      return std::any_of(components.begin(), components.end(),
                         [=](const Component& each) { return each.*what; });
    };
    if (any(&Component::isAboveRoot)) flags_ |= FSF_ABOVE_ROOT;
    if (any(&Component::needsLongForm) || endsInDot(out_)) flags_ |= FSF_TRAILING_DOT;
    if (out_.find_first_of(u"*?", first) != out_.npos) flags_ |= FSF_WILDCARD;
    return true;
  }

  // Adds the prefix "\\?\" to paths that couldn't be opened without it, such as very long ones and
  // those that end with a dot. Returns false if the path becomes too long.
  bool addPrefix() {
    if (out_.size() >= kLongFormFrom) flags_ |= FSF_LONG_BY_LENGTH;
    if (!(flags_ & (FSF_LONG_BY_LENGTH | FSF_TRAILING_DOT))) return true;
    const bool isServer = parts_.server >= 0;
    if (isServer) out_.erase(0, 1);
    out_.insert(0, isServer ? kLongServer : kLong);
    if (out_.size() > kLongest) return false;
    for (int16_t* part :
         {&parts_.server, &parts_.drive, &parts_.root, &parts_.first, &parts_.name}) {
      if (*part >= 0) *part = static_cast<int16_t>(*part + (isServer ? 6 : 4));
    }
    return true;
  }

  int16_t here() const { return static_cast<int16_t>(std::min(out_.size(), kLongest)); }

  std::u16string out_;
  btkFSParts parts_;
  uint32_t flags_ = 0;
  bool isLiteral_ = false;  // "." and ".." are treated like ordinary names
};

bool btkFSString::assign(const btkAnyText& text) {
  if (Set(text)) return true;
  Clear();
  return false;
}

bool btkFSString::Set(const btkAnyText& text) {
  if (text.is<char>()) return btkFSParser::parse(plat::ToUtf16(text.as<char>()), this);
  return btkFSParser::parse(text.as<char16_t>(), this);
}

bool btkFSString::AppendName(const char* name) {
  const std::u16string text = plat::ToUtf16(name);
  // On its own, "file:x" would be a web address. In the current folder it is a name.
  const bool isFirst = IsEmpty() && !text.empty() && text.find_first_of(u"\\/") == text.npos;
  return isFirst ? btkFSParser::parse(u".\\" + text, this) : join(text, true);
}

bool btkFSString::join(View other, bool separate) {
  if (other.empty()) return true;
  if (IsEmpty()) return btkFSParser::parse(other, this);
  std::u16string text = wide_;
  if (flags_ & FSF_TRAILING_DOT) {  // the last name may be "." or "..", which can be resolved now
    if (text.starts_with(kLongServer)) {
      text.replace(0, kLongServer.size(), u"\\");
    } else if (text.starts_with(kLong)) {
      text.erase(0, kLong.size());
    }
  }
  if (separate && text != u"\\") text += '\\';
  return btkFSParser::parse(text.append(other), this);
}

int32_t btkFSString::Compare(const btkFSString& other) const {
  const int order = wide_.compare(other.wide_);
  return order < 0 ? -1 : order > 0;
}
