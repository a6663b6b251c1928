#include <algorithm>
#include <charconv>

#include "toolkit/network/escape.h"
#include "toolkit/network/ftp.h"
#include "toolkit/time/calendar.h"

namespace {

constexpr int32_t kPieceSize = 4096;
constexpr size_t kLongestLine = 65536;

bool isBlank(char c) { return c == ' ' || c == '\t'; }

// Removes the next word and the single blank behind it from `line`. Returns "" if there is no word.
std::string_view takeWord(std::string_view* line) {
  line->remove_prefix(std::find_if_not(line->begin(), line->end(), isBlank) - line->begin());
  const size_t length = std::find_if(line->begin(), line->end(), isBlank) - line->begin();
  const std::string_view word = line->substr(0, length);
  line->remove_prefix(std::min(length + 1, line->size()));
  return word;
}

// Returns the number at the start of the text, or 0 if there is none.
template <class Number>
Number numberOf(std::string_view text) {
  Number number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return std::max(number, Number{0});
}

struct Clock {
  int hour = 0, minute = 0, second = 0;
  bool parse(std::string_view text) {
    return btk_time_parse_clock(btkString(text), &hour, &minute, &second);
  }
};

bool makeTime(btkTime* time, int year, int month, int day, const Clock& clock) {
  return btk_time_make(time, year, month, day, clock.hour, clock.minute, clock.second,
                       BTK_TIME_LOCAL);
}

// Makes a time from a date without a year, as listings show it for recent files. It becomes the
// latest such date that isn't in the future. Dates until tomorrow are accepted, because the
// server's clock or time zone may be ahead.
void makeRecentTime(btkTime* time, int month, int day, const Clock& clock) {
  btkTime tomorrow;
  btk_time_now(&tomorrow);
  tomorrow = tomorrow + btkTimeVal(24 * 60 * 60, 0);
  const int year = btk_time_year(&tomorrow, false);
  if (!makeTime(time, year, month, day, clock) || *time > tomorrow) {
    makeTime(time, year - 1, month, day, clock);
  }
}

// Parses a line of this form, where the clock may be replaced by a year:
//   drwxr-xr-x  2 owner group  4096 Jan  5 12:00 name
ftpResult parseUnix(std::string_view line, ftpDirEntry* entry) {
  const std::string_view rights = takeWord(&line);
  for (int i = 0; i < 3; i++) takeWord(&line);  // links, owner, group
  const std::string_view size = takeWord(&line), month = takeWord(&line), day = takeWord(&line),
                         timeOrYear = takeWord(&line);
  int monthNumber = 0;
  if (rights.size() < 4 || line.empty() ||
      !btk_time_month_from_name(btkString(month), &monthNumber)) {
    return ftpFailed;
  }
  entry->type = rights[0];
  entry->permissions =
      (rights[1] != '-' ? 4 : 0) | (rights[2] != '-' ? 2 : 0) | (rights[3] != '-' ? 1 : 0);
  entry->permissionsMask = 7;
  entry->size = numberOf<int64_t>(size);
  if (entry->type == 'l') {
    const std::string_view arrow = " -> ";
    const size_t at = line.find(arrow);
    if (at == line.npos) return ftpFailed;
    entry->linkTarget = btkString(line.substr(at + arrow.size()));
    line = line.substr(0, at);
  }
  entry->name = btkString(line);
  Clock clock;
  if (clock.parse(timeOrYear)) {
    makeRecentTime(&entry->time, monthNumber, numberOf<int>(day), clock);
  } else {
    makeTime(&entry->time, numberOf<int>(timeOrYear), monthNumber, numberOf<int>(day), {});
  }
  return ftpOk;
}

// Parses a line of this form, where a file has its size in place of <DIR>:
//   01-31-20  10:30PM  <DIR>  name
ftpResult parseDOS(std::string_view line, ftpDirEntry* entry) {
  const std::string_view date = takeWord(&line), time = takeWord(&line), size = takeWord(&line);
  line.remove_prefix(std::find_if_not(line.begin(), line.end(), isBlank) - line.begin());
  const size_t first = date.find_first_of("-/"),
               second = first == date.npos ? first : date.find_first_of("-/", first + 1);
  Clock clock;
  if (second == date.npos || line.empty() || !clock.parse(time)) return ftpFailed;
  const bool isFile = std::all_of(size.begin(), size.end(), btk_is_digit);
  entry->type = isFile ? '-' : 'd';
  entry->size = isFile ? numberOf<int64_t>(size) : 0;
  entry->name = btkString(line);
  makeTime(&entry->time, numberOf<int>(date.substr(second + 1)) % 100, numberOf<int>(date),
           numberOf<int>(date.substr(first + 1)), clock);
  return ftpOk;
}

}  // namespace

ftpResult ftpConnection::ParseListLine(std::string_view line, ftpDirEntry* entry) {
  *entry = {};
  std::string_view rest = line;
  const std::string_view first = takeWord(&rest);
  if (first.empty()) return ftpFailed;
  if (listingStyle_ == ListingStyle::Unknown) {
    const bool isDOS = serverKind_ == MICROSOFT && btk_is_digit(first[0]);
    listingStyle_ = isDOS ? ListingStyle::DOS : ListingStyle::Unix;
  }
  return listingStyle_ == ListingStyle::DOS ? parseDOS(line, entry) : parseUnix(line, entry);
}

// Some servers report a missing file within the listing, as "PATH: No such file or directory".
// Turns such a listing into a reply with the code 550. For any other listing, does nothing and
// returns ftpOk.
ftpResult ftpConnection::CheckNoSuchFile(const char* path, std::string_view text,
                                         const ftpBudget& budget, ftpReply* reply) {
  constexpr int32_t kNoFile = 550;
  if (!text.starts_with(std::string(path) + ":")) return ftpOk;
  const ftpResult result = EndTransfer(budget, reply);
  if (result != ftpOk) return result;
  if (reply->Class() != 2) return ftpRefused;
  btkString line;
  line.Format("%d ", kNoFile);
  line += btkString(text.substr(0, text.find_last_not_of("\r\n") + 1));
  *reply = {kNoFile, {}};
  reply->lines.Append(line);
  ftpTrace("<-- %s", line.c_str());
  return ftpRefused;
}

template <class TakeLine>
ftpResult ftpConnection::readListing(const char* path, const TakeLine& takeLine,
                                     const ftpBudget& budget, ftpReply* reply) {
  const bool wasImage = std::exchange(isImage_, false);
  const ftpResult opened = OpenTransfer({"LIST", path}, -1, budget, reply);
  isImage_ = wasImage;
  if (opened != ftpOk) return opened;

  std::string text;  // the last line, while it is incomplete
  bool isFirst = true;
  ftpResult result;
  do {
    char piece[kPieceSize];
    int32_t count = 0;
    result = Read(piece, sizeof(piece), &count, budget);
    text.append(piece, count);
    ftpTrace("==> BUFFER CONTENT:\n%s\n==> END OF CONTENT", text.c_str());
    if (isFirst && !text.empty() && text != "\r\n") {
      const ftpResult found = CheckNoSuchFile(path, text, budget, reply);
      if (found != ftpOk) return found;
      isFirst = false;
    }
    // The last line may have no line feed, so add one.
    if (result == ftpEndOfData && !text.empty()) text += '\n';
    size_t begin = 0;
    for (size_t end; (end = text.find('\n', begin)) != text.npos; begin = end + 1) {
      std::string_view line = std::string_view(text).substr(begin, end - begin);
      if (line.ends_with('\r')) line.remove_suffix(1);
      if (!line.empty()) takeLine(line);
    }
    text.erase(0, begin);
    if (text.size() > kLongestLine) result = ftpFailed;
  } while (result == ftpOk);

  const ftpResult ended = EndTransfer(budget, reply);
  if (result != ftpEndOfData) return result;
  if (ended != ftpOk) return ended;
  return reply->Class() == 2 ? ftpOk : ftpRefused;
}

ftpResult ftpConnection::List(const char* path, btkXArray<ftpDirEntry>* entries,
                              const ftpBudget& budget, ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  const btkString folder = path;  // `path` may be the name of an earlier entry
  *reply = {};
  if (!entries) return ftpFailed;
  entries->RemoveAll();
  const auto takeLine = [&](std::string_view line) {
    ftpDirEntry entry;
    if (ParseListLine(line, &entry) != ftpOk || entry.name == "." || entry.name == "..") return;
    entries->Append(std::move(entry));
  };
  const ftpResult result = readListing(folder.c_str(), takeLine, budget, reply);
  ftpTrace("==> PARSED %u DIR ENTRIES", entries->Count());
  for (const ftpDirEntry& entry : *entries) {
    const char* const kind = entry.type == 'd' ? "DIR " : entry.type == '-' ? "FILE" : "LINK";
    ftpTrace("==> %s : %s", kind, entry.name.c_str());
  }
  return result;
}

ftpResult ftpConnection::ListNames(const char* path, btkXArray<btkString>* lines,
                                   const ftpBudget& budget, ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  const btkString folder = path;  // `path` may be an earlier line
  *reply = {};
  if (!lines) return ftpFailed;
  lines->RemoveAll();
  const auto takeLine = [&](std::string_view line) {
    if (line != "." && line != "..") lines->Append(btkString(line));
  };
  const ftpResult result = readListing(folder.c_str(), takeLine, budget, reply);
  ftpTrace("==> PARSED %u DIR ENTRIES", lines->Count());
  for (const btkString& line : *lines) ftpTrace("==> %s", line.c_str());
  return result;
}
