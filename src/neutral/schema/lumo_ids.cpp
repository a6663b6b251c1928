#include "neutral/schema/lumo_ids.h"

#include <cstring>
#include <map>
#include <vector>

namespace {

// Returns the id as an object of the class `Kind`, or null when it belongs to another class.
template <class Kind>
Kind* as(const ndLumoId& id) {
  return xisobject(id.get()) ? xtryNarrow<Kind>(id) : nullptr;
}

bool hasValue(const ndLumoId& id) { return as<ND_LumoIdInt_L05>(id) || as<ND_LumoIdStr_L05>(id); }

}  // namespace

int lumoIdCompare(const ndLumoId& a, const ndLumoId& b) {
  const bool isA = xisobject(a.get()), isB = xisobject(b.get());
  if (!isA || !isB) return isA - isB;
  if (const int order = compareNamesNoCase(a->getSpace(), b->getSpace())) return order;
  const auto numberA = as<ND_LumoIdInt_L05>(a), numberB = as<ND_LumoIdInt_L05>(b);
  const auto textA = as<ND_LumoIdStr_L05>(a), textB = as<ND_LumoIdStr_L05>(b);
  if (numberA && numberB) { return lumoIdCompare(numberA->getId(), numberB->getId()); }
  if (textA && textB) return compareNamesNoCase(textA->getId(), textB->getId());
  return numberA && textB ? -1 : textA && numberB ? 1 : 0;
}

int lumoIdCompare(xint a, xint b) { return (a > b) - (a < b); }
int lumoIdCompare(xint a, const ndLumoId& b) {
  return lumoIdCompare(a, lumoIdToHostInt(b, nullptr));
}
int lumoIdCompare(const ndLumoId& a, xint b) {
  return lumoIdCompare(lumoIdToHostInt(a, nullptr), b);
}

xstring lumoIdToString(const ndLumoId& id) { return xisobject(id.get()) ? id->toString() : ""; }

xint lumoIdToHostInt(const ndLumoId& id, const xrchandle<ND_LumoIdSpaceMap_L05>& map) {
  if (const auto own = as<ND_LumoIdMX_L05>(id)) return own->getId();
  const auto number = as<ND_LumoIdInt_L05>(id);
  if (number && number->getSpace() == "TARN") return number->getId();
  if (!xisobject(map.get()) || !xisobject(id.get())) return -1;
  return lumoIdToHostInt(map->mapToSpace(id, "TARN"), nullptr);
}

xstring ND_LumoId_L05_i::toString() {
  if (const auto number = xtryNarrow<ND_LumoIdInt_L05>(this)) {
    return (std::string(getSpace().c_str()) + ':' + std::to_string(number->getId())).c_str();
  }
  if (const auto text = xtryNarrow<ND_LumoIdStr_L05>(this)) {
    return xstring::Printf("%s:%s", getSpace().c_str(), text->getId().c_str());
  }
  return "";
}

ndLumoId makeLumoIdMX(xint id) { return xnew<ND_LumoIdMX_L05_i>("TARN", id); }

xrchandle<ND_IdPath_L05> makeIdPathFromInts(const xrchandle<xintsequence>& ids) {
  if (!xisobject(ids.get())) return nullptr;
  const auto path = xnew<ND_IdPath_L05>();
  for (const xint id : ids->copyElements()) path->append(makeLumoIdMX(id));
  return path;
}

int compareNamesNoCase(const xstring& a, const xstring& b) {
  if (a == b) return 0;  // the usual case, without a slow conversion
  return lumoIdCompare(strcmp(a.ToUpper().c_str(), b.ToUpper().c_str()), 0);
}

// ---- Maps between spaces

// A table for looking up which ids mean the same object. Each id is valid in one named space, such
// as that of the host. Each object has a row with its ids in all spaces, in the order in which they
// were added.
class ndLumoIdTable {
 public:
  // Returns the table that tells which ids mean the same object according to `map`. `table` keeps
  // it for the next call, which then only adds the entries that the map has got in the meantime.
  static ndLumoIdTable& of(std::shared_ptr<ndLumoIdTable>& table, ND_LumoIdSpaceMap_L05& map) {
    const auto entries = map.getEntries();
    const int count = xisobject(entries.get()) ? entries->getarraysize() : 0;
    if (!table || table->entries_ != entries || table->read_ > count) {
      table = std::make_shared<ndLumoIdTable>();
      table->entries_ = entries;
    }
    for (; table->read_ < count; table->read_++) {
      const auto entry = entries->get(table->read_);
      if (xisobject(entry.get())) table->add(entry->getFromId(), entry->getToId());
    }
    return *table;
  }

  // Adds the information that two ids mean the same object. Returns false when that was already
  // known.
  bool add(const ndLumoId& from, const ndLumoId& to) {
    if (!hasValue(from) || !hasValue(to)) return false;
    if (!lumoIdCompare(from, to)) return addSpellings(from, to);
    const auto a = rowOf_.find(from), b = rowOf_.find(to);
    if (a == rowOf_.end() && b == rowOf_.end()) {
      rows_.emplace_back();
      put(from, rows_.size() - 1);
      put(to, rows_.size() - 1);
    } else if (b == rowOf_.end()) {
      put(to, a->second);
    } else if (a == rowOf_.end()) {
      put(from, b->second);
    } else if (a->second == b->second) {
      return false;
    } else {
      for (const ndLumoId& id : std::exchange(rows_[a->second], {})) put(id, b->second);
    }
    return true;
  }

  ndLumoId find(const ndLumoId& id, const xstring& space) const {
    const auto row = rowOf_.find(id);
    if (row == rowOf_.end()) return nullptr;
    for (const ndLumoId& other : rows_[row->second]) {
      if (other->getSpace() == space) return other;
    }
    return nullptr;
  }

 private:
  struct Less {
    bool operator()(const ndLumoId& a, const ndLumoId& b) const { return lumoIdCompare(a, b) < 0; }
  };

  // Adds two ids that are equal except for the letter case of their spaces' names. Both are kept,
  // since `find` compares the case. Returns false when both were known.
  bool addSpellings(const ndLumoId& from, const ndLumoId& to) {
    if (from->getSpace() == to->getSpace()) return false;
    const auto known = rowOf_.find(from);
    const size_t row = known == rowOf_.end() ? rows_.size() : known->second;
    if (known == rowOf_.end()) rows_.emplace_back();
    bool isNew = false;
    for (const ndLumoId& id : {from, to}) {
      if (!find(from, id->getSpace()).isNull()) continue;
      put(id, row);
      isNew = true;
    }
    return isNew;
  }

  void put(const ndLumoId& id, size_t row) {
    rows_[row].push_back(id);
    rowOf_[id] = row;
  }

  xrchandle<ND_LumoIdSpaceMapEntrySeq_L05> entries_;
  int read_ = 0;  // number of entries read so far
  std::vector<std::vector<ndLumoId>> rows_;
  std::map<ndLumoId, size_t, Less> rowOf_;
};

bool ND_LumoIdSpaceMap_L05_i::addEntry(ndLumoId from, ndLumoId to) {
  if (!ndLumoIdTable::of(state_, *this).add(from, to)) return false;
  if (!xisobject(getEntries().get())) setEntries(xnew<ND_LumoIdSpaceMapEntrySeq_L05>());
  getEntries()->append(xnew<ND_LumoIdSpaceMapEntry_L05_i>(from, to));
  return true;
}

ndLumoId ND_LumoIdSpaceMap_L05_i::mapToSpace(ndLumoId id, xstring space) {
  if (!xisobject(id.get())) return nullptr;
  if (id->getSpace() == space) return id;
  return hasValue(id) ? ndLumoIdTable::of(state_, *this).find(id, space) : nullptr;
}

xrchandle<ND_LumoIdSpaceMap_L05> ND_LumoIdSpaceMap_L05_i::addEntries(
    xrchandle<ND_LumoIdSpaceMap_L05> other) {  // may be this map
  const auto entries = xisobject(other.get()) ? other->getEntries() : nullptr;
  const int count = xisobject(entries.get()) ? entries->getarraysize() : 0;
  for (int i = 0; i < count; i++) {
    const auto entry = entries->get(i);
    if (xisobject(entry.get())) addEntry(entry->getFromId(), entry->getToId());
  }
  return this;
}
