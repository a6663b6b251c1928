#include "foundation/dpg/codetable.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cstring>
#include <vector>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/module.h"
#include "foundation/dpg/monitor.h"
#include "platform/plat/lasting.h"

namespace {

constexpr size_t kMagicSize = 10;
constexpr char kToWideMagic[] = "KS-M2U0100";
constexpr char kFromWideMagic[] = "KS-U2M0100";
constexpr size_t kBlockEntries = 256;
constexpr uint16_t kLeadMask = 0xFC00;  // an entry 0xF000 + n: block n converts the next byte
constexpr uint16_t kLead = 0xF000;

struct FromWideTable {
  size_t entrySize = 0;
  std::string pages;  // the block number of each page, from 1; 0 for a page without characters
  std::string data;
};

plat::Lasting<std::array<std::vector<uint16_t>, DPG_CHARSET_MAX>> toWideTables;
plat::Lasting<std::array<FromWideTable, DPG_CHARSET_MAX>> fromWideTables;

// Character sets for which no table file was found. Looking for the file again for each text would
// take ten times as long as the conversion.
std::bitset<DPG_CHARSET_MAX> withoutToWide;
std::bitset<DPG_CHARSET_MAX> withoutFromWide;

uint32_t littleEndian(const char* bytes, int size) {
  uint32_t value = 0;
  while (size-- > 0) value = value << 8 | static_cast<uint8_t>(bytes[size]);
  return value;
}

// Reads `size` bytes of a file in blocks. A damaged header may claim any size, so memory is only
// allocated for bytes that exist. Returns false when the file has fewer.
bool readBytes(FILE* file, size_t size, std::string* bytes) {
  while (bytes->size() < size) {
    char block[65536];
    const size_t count = fread(block, 1, std::min(sizeof block, size - bytes->size()), file);
    if (count == 0) return false;
    bytes->append(block, count);
  }
  return true;
}

bool readHeader(FILE* file, size_t size, const char* magic, int kind, std::string* header) {
  return readBytes(file, size, header) && memcmp(header->data(), magic, kMagicSize) == 0 &&
         (*header)[kMagicSize + 1] == kind;
}

bool isSet(int32_t set) { return set >= 0 && set < DPG_CHARSET_MAX; }

bool readToWide(FILE* file, std::vector<uint16_t>* table) {
  std::string header;
  std::string entries;
  if (!readHeader(file, 16, kToWideMagic, 2, &header) ||
      !readBytes(file, littleEndian(&header[12], 4), &entries)) {
    return false;
  }
  for (size_t i = 0; i + 1 < entries.size(); i += 2) {
    table->push_back(static_cast<uint16_t>(littleEndian(&entries[i], 2)));
  }
  return true;
}

bool readFromWide(FILE* file, FromWideTable* table) {
  std::string header;
  if (!readHeader(file, 20, kFromWideMagic, 1, &header)) return false;
  table->entrySize = static_cast<uint8_t>(header[kMagicSize]);
  return table->entrySize > 0 && readBytes(file, littleEndian(&header[12], 4), &table->pages) &&
         readBytes(file, littleEndian(&header[16], 4), &table->data);
}

// Reads the table file of the character set `set`. Returns 0 on success, and also when the set has
// no such file; `table` is then unchanged. Returns -1 for a damaged file or when there is no
// installation folder.
template <class Table>
int load(int32_t set, const char* kind, const char* extension, bool (*read)(FILE*, Table*),
         Table* table) {
  const dpgOwned<char> root(dpgRootDirectoryGet());
  if (!root) return -1;
  const std::string name = dpgCharSetGetName(set);
  // The name of a character set may come from a recipe (a file of settings), so it must not contain
  // a path.
  if (name.find_first_of("/\\") != std::string::npos) return 0;
  const std::string path = std::string(root.get()) + "/etc/charset/" + name + extension;
  dpgMonitor(dpgModule, DPG_MONITOR_CHARACTER_SETS, "Loading %s table [%s]\n", kind, path.c_str());
  FILE* file = dpgFopen(path.c_str(), "rb");
  if (!file) return 0;
  Table found;
  const bool whole = read(file, &found);
  fclose(file);
  if (whole) *table = std::move(found);
  return whole ? 0 : -1;
}

// Returns the bytes that stand for `character` in the table's character set, or "" when the set
// doesn't have it.
std::string_view find(const FromWideTable& table, char16_t character) {
  const size_t page = character >> 8;
  const size_t block = page < table.pages.size() ? static_cast<uint8_t>(table.pages[page]) : 0;
  if (block == 0) return {};
  const size_t offset = ((block - 1) * kBlockEntries + (character & 0xFF)) * table.entrySize;
  if (offset >= table.data.size()) return {};
  const std::string_view entry = std::string_view(table.data).substr(offset, table.entrySize);
  return entry.substr(0, entry.find('\0'));
}

}  // namespace

int dpgCodeTableLoadM2U(int32_t set) {
  if (!isSet(set)) return -1;
  if (!toWideTables->at(set).empty()) return 0;
  return load(set, "M2U", ".m2u", readToWide, &toWideTables->at(set));
}

int dpgCodeTableLoadU2M(int32_t set) {
  if (!isSet(set)) return -1;
  if (fromWideTables->at(set).entrySize > 0) return 0;
  return load(set, "U2M", ".u2m", readFromWide, &fromWideTables->at(set));
}

bool dpgCodeTableToWide(int32_t set, std::string_view text, std::u16string* wide) {
  if (!isSet(set)) return false;
  const std::vector<uint16_t>& table = toWideTables->at(set);
  if (table.empty() && (withoutToWide[set] || dpgCodeTableLoadM2U(set) != 0)) return false;
  if ((withoutToWide[set] = table.empty())) return false;
  wide->clear();
  for (size_t i = 0; i < text.size();) {
    size_t block = 0;
    uint16_t entry = 0;
    for (;;) {
      const size_t index = block * kBlockEntries + static_cast<uint8_t>(text[i++]);
      entry = index < table.size() ? table[index] : 0;
      if ((entry & kLeadMask) != kLead) break;
      if (i == text.size()) {
        dpgError(1033, 1, "Bad \"%s\" encoded string, trail byte missing (%s)\n",
                 dpgCharSetGetName(set), std::string(text).c_str());
        entry = 0;
        break;
      }
      block = entry - kLead;
    }
    *wide += entry == 0 ? u'?' : static_cast<char16_t>(entry);
  }
  return true;
}

bool dpgCodeTableFromWide(int32_t set, std::u16string_view wide, std::string* text) {
  if (!isSet(set)) return false;
  const FromWideTable& table = fromWideTables->at(set);
  if (!table.entrySize && (withoutFromWide[set] || dpgCodeTableLoadU2M(set) != 0)) return false;
  if ((withoutFromWide[set] = !table.entrySize)) return false;
  text->clear();
  for (size_t i = 0; i < wide.size(); i++) {
    const std::string_view bytes = find(table, wide[i]);
    if (!bytes.empty()) {
      *text += bytes;
    } else if (wide[i] != kByteOrderMark) {
      *text += '?';
      if ((wide[i] & 0xFC00) == 0xD800 && i + 1 < wide.size()) i++;  // surrogates become one '?'
    }
  }
  return true;
}
