// The schema text: reading and checking it.
//
//   // A comment above a line or behind it goes into the header.
//   module nd_view_mgr_l05 [prefix INFO_]   names the types after it; their classes begin with ND_
//   struct VMCombState_L05 [: Base]         `object` as base only shows in the type's description
//       BaseTypeList VMBaseTypeList_L05     an attribute: name, type, marks
//       op bool addEntry(LumoId_L05 from)   a further operation, its body written by hand
//       state ndIdTable                     the data class keeps one of these for such bodies
//       fields Name Id ...                  what the constructor takes, when not all in their order
//       short Name Id ...                   a further constructor; it also sets `copied` ones
//   union SimpleValue_J03
//       1 Bool bool                         a variant behind its label
//   sequence VMCombStateList_L05 of VMCombState_L05
//   dictionary ValueDict_J03 of Value_J03 [optional]
//   include HEADER                          for the bodies of this file
//   include HEADER TYPE...                  a hand-written header and its types for `op` lines
//
// Types: int, bool, real, string, collections of them (intseq, stringdict, ...) and all types of
// the schema, which are named without their module.
//
// Marks of attributes:
//   optional   may be nil
//   set        the interface has a setter, not the data class alone
//   derived    isn't stored: the function nd<Attribute> computes it
//   lazy       an object that may be converted when it is first asked for
//              (neutral/runtime/lazy_attributes.h)
//   key        lists can be searched by it (neutral/runtime/list_index.h): by the text or number,
//              by the keys of the object, or by whether the collection has elements. When the type
//              has the operation toString, lists are searched by its text instead
//   else NAME  the constructor takes the text of NAME in place of an empty one
//
// Marks of types:
//   interface  has no data class
//   uncounted  its objects have no reference count
//   getters    a union whose interface has no setters
//   fresh N    a new union has this label, and the variant if it is an object
//   named      the data class implements castToByName
//   filled     a new object has an empty collection; a blank object has none
//
// Types that can be edited have an overlay and a copy (neutral/runtime/overlay.h). Marks of types:
//   editable   the copy holds overlays of its parts
//   leaf       the copy holds plain values
//   empty      without an object underneath, there is an empty copy
// Marks of their attributes:
//   shared     the copy holds the object itself, not an overlay, although its type is editable
//   direct     the copy returns the overlay itself
//   copied     the function ndCopied<Attribute> computes it from the original and, in types with
//              derived attributes, also from what the constructor gets
// The functions in `hand overlay FUNCTION` and `hand copy FUNCTION` are written by hand. A copy has
// no field for such a getter.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

struct Place {
  std::string file;
  int line = 0;
};

// An attribute of a type, or a variant of a union. `comment` has whole lines without their slashes,
// each with its line end.
struct Attribute {
  Place place;
  std::string name, type, comment;
  int label = 0;          // of a union's variant
  std::string otherwise;  // the attribute behind `else`
  std::set<std::string> marks;
  bool is(const char* mark) const { return marks.contains(mark); }
};

struct Operation {
  Place place;
  std::string name, result, comment;
  std::vector<std::pair<std::string, std::string>> parameters;  // type and name
  bool optional = false;  // in an interface: the inherited body returns null or false
};

struct Type {
  enum Kind { structure, unions, sequence, dictionary };

  Place place;
  Kind kind = structure;
  std::string module, prefix, name, comment;
  std::string base;                                  // empty, "object" or a type
  std::string element;                               // of collections
  std::string state;                                 // class of the hand-written bodies' own data
  std::string fresh;                                 // of unions, empty: unset
  std::set<std::string> marks;                       // `optional`: the elements may be nil
  std::set<std::string> handOverlay, handCopy;       // functions that are written by hand
  std::vector<std::string> fields;                   // of the constructor, empty: all
  std::vector<std::vector<std::string>> shortForms;  // of further constructors
  std::vector<Attribute> attributes;
  std::vector<Operation> operations;

  bool is(const char* mark) const { return marks.contains(mark); }
  bool hasOverlay() const { return is("leaf") || is("editable"); }
  bool isCollection() const { return kind == sequence || kind == dictionary; }
  std::string className() const { return prefix + name; }
};

struct Include {
  std::string header;
  std::vector<std::string> types;
};

struct SchemaFile {
  std::string name;     // "states"
  std::string comment;  // the comment at the beginning of the file
  std::vector<Include> includes;
  std::vector<std::unique_ptr<Type>> types;
};

class Schema {
 public:
  void read(const std::string& name, const std::string& text);
  void check();  // when all files are read

  std::vector<SchemaFile> files;
  std::vector<std::string> errors;  // "states.nds:12: what is wrong"

  const Type* find(const std::string& name) const;  // null for the basic types
  // Returns the chain of inheritance: the bases of a type from the root down, then the type itself.
  std::vector<const Type*> line(const Type& type) const;
  // The mark `key` means that lists are searched by an attribute, such as a name. Returns true when
  // the type or one of its bases has an attribute with this mark.
  bool hasKeys(const Type& type) const;
  // Returns true when the type has or inherits the operation toString.
  bool hasText(const Type& type) const;

 private:
  void fail(const Place& place, const std::string& text);
  void checkTypeName(const Place& place, const std::string& name, bool isOperation);
  void checkType(const Type& type);

  std::map<std::string, const Type*> types_;
  std::set<std::string> outside_;  // types of hand-written headers
};

// Return the C++ type of a basic value ("int" gives "xint") or of a collection of basic values
// ("intseq" gives "xintsequence"). They return an empty text for any other type.
std::string basicValue(const std::string& type);
std::string basicCollection(const std::string& type);
