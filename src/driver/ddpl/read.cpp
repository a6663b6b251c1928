// Reads descriptions, which look like this:
//
//   <request generatorinfo="...">
//     <reqinfo>...</reqinfo>                           skipped
//     <model> BODY </model>
//   </request>
//
//   BODY, in any order: generatorinfo="..."
//     <reqaction name="STEP" name="TIFF" />            what to make
//     <src><location name="a.prt" /></src>             "cadname" has priority over "name"
//     <dst><location name="b.prt" /></dst>
//     <parameter name="L" type="double">1.5</parameter>
//     <component><id state="normal">12</id><model> BODY </model></component>
//     <dwg> BODY </dwg>  <reference> BODY </reference>  <replace> BODY </replace>
//
// Unexpected elements and attributes are reported and skipped. If the product could be another one
// without them, because they are misspelt, nothing is made of the description.

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "driver/ddpl/file.h"
#include "driver/ddpl/module.h"
#include "driver/ddpl/names.h"
#include "driver/ddpl/tree.h"
#include "foundation/dfu/xml.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "platform/plat/file.h"

namespace {

enum Word : int32_t {
  REQUEST = 1,
  GENERATOR_INFO,
  REQUEST_INFO,
  USER,
  PROPERTY,
  VARIANT_SPEC,
  MODEL,
  REQUEST_ACTION,
  NAME,
  SOURCE,
  LOCATION,
  ID,
  STATE,
  NUMBER,
  PART_ID,
  DESTINATION,
  PARAMETER,
  TYPE,
  CAD_NAME,
  COMPONENT,
  DRAWING,
  REFERENCE,
  REPLACE,
};

dfuKeyword words[] = {
    {REQUEST, 0, "request"},
    {GENERATOR_INFO, 0, "generatorinfo"},
    {REQUEST_INFO, 0, "reqinfo"},
    {USER, 0, "user"},
    {PROPERTY, 0, "prty"},
    {VARIANT_SPEC, 0, "varspec"},
    {MODEL, 0, "model"},
    {REQUEST_ACTION, 0, "reqaction"},
    {NAME, 0, "name"},
    {SOURCE, 0, "src"},
    {LOCATION, 0, "location"},
    {ID, 0, "id"},
    {STATE, 0, "state"},
    {NUMBER, 0, "number"},
    {PART_ID, 0, "partid"},
    {DESTINATION, 0, "dst"},
    {PARAMETER, 0, "parameter"},
    {TYPE, 0, "type"},
    {CAD_NAME, 0, "cadname"},
    {COMPONENT, 0, "component"},
    {DRAWING, 0, "dwg"},
    {REFERENCE, 0, "reference"},
    {REPLACE, 0, "replace"},
    {0, 0, ""},
};

enum ErrorCode : int32_t {
  UNKNOWN_BOOLEAN = 12000,
  TYPE_MISSING = 12001,
  UNKNOWN_TYPE = 12002,
  DATA_MISSING = 12003,
  TOO_DEEP = 12007,
  WRONG_NUMBER = 12008,
  TWO_VALUES = 12010,
};

// How deeply components may be nested. No product has nearly as many levels, and each of them needs
// room on the stack.
constexpr int kDeepest = 1000;

struct CloseXml {
  void operator()(dfuFile* xml) const { dfuFileClose(xml); }
};
struct DeleteParameter {
  void operator()(ddplParameter* parameter) const { ddplParameterDelete(parameter); }
};

// Returns the index of `name` in the list `names`, or -1 if it isn't there.
template <size_t N>
int indexOf(const char* const (&names)[N], const char* name) {
  int i = N - 1;
  while (i >= 0 && strcmp(names[i], name) != 0) i--;
  return i;
}

template <size_t N>
std::string listed(const char* const (&names)[N]) {
  std::string list;
  for (const char* name : names) list += (list.empty() ? "" : ", ") + std::string(name);
  return list;
}

ddplType typeOf(const char* name) {
  constexpr char kPrefix[] = "java.lang.";
  constexpr struct {
    const char* name;
    ddplType type;
  } kTypes[] = {{"boolean", DDPL_TYPE_BOOLEAN}, {"double", DDPL_TYPE_DOUBLE},
                {"int", DDPL_TYPE_INTEGER},     {"integer", DDPL_TYPE_INTEGER},
                {"long", DDPL_TYPE_INTEGER},    {"string", DDPL_TYPE_STRING}};
  if (dpgStrnicmp(name, kPrefix, strlen(kPrefix)) == 0) name += strlen(kPrefix);
  for (const auto& known : kTypes) {
    if (dpgStricmp(name, known.name) == 0) return known.type;
  }
  return DDPL_TYPE_UNSET;
}

// Reads a text as a number, which has a decimal point in every language. Returns false unless the
// whole text is a finite number.
bool parseNumber(std::string_view text, double* number) {
  while (!text.empty() && dpgIsSpace(text.front())) text.remove_prefix(1);
  while (!text.empty() && dpgIsSpace(text.back())) text.remove_suffix(1);
  if (text.starts_with('+')) text.remove_prefix(1);
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), *number);
  return error == std::errc() && end == text.data() + text.size() && std::isfinite(*number);
}

// Reads a product-link description, an XML file that says for each component of a product which
// model to use and what to make of it. The functions for an element are called after its start tag,
// and read everything up to its end tag. They return false if the rest of the file can't be read.
class Reader {
 public:
  Reader(dfuFile* xml, ddplFile* file) : xml_(xml), file_(file) {}

  bool readFile() {
    next();
    if (isAttribute(GENERATOR_INFO)) {
      dpgReplaceText(&file_->generatorInfo, text());
      next();
    }
    return expect(DFU_XML_START, REQUEST_INFO) && skipElement() &&
           expectNext(DFU_XML_START, MODEL) && readBody(file_->model, MODEL) &&
           expectNext(DFU_XML_END, REQUEST) && expectNext(DFU_XML_END_OF_INPUT, 0);
  }

 private:
  const char* text() const { return xml_->token.text; }
  bool is(int32_t type, int32_t id) const {
    return xml_->token.type == type && (type == DFU_XML_END_OF_INPUT || xml_->token.id == id);
  }
  bool isAttribute(int32_t id) const { return is(DFU_XML_ATTRIBUTE, id); }
  bool isStart(int32_t id) const { return is(DFU_XML_START, id); }

  // Reads the next token, which is a tag, an attribute or a text. Returns false at the end of the
  // file and after an error.
  bool next() { return dfuXmlTokenRead(xml_) > 0; }

  bool expect(int32_t type, int32_t id) {
    if (is(type, id)) return true;
    dfuXmlError(xml_, type, id);
    return false;
  }

  bool expectNext(int32_t type, int32_t id) {
    next();
    return expect(type, id);
  }

  // Reads the next token (tag, attribute or text) within the element whose number is `element`.
  // Returns false at the end of the element. `whole_` then tells whether there was an end tag;
  // without one, the file is incomplete.
  bool nextWithin(int32_t element) {
    whole_ = next();
    if (!whole_) {
      dfuXmlError(xml_, DFU_XML_END, element);
      return false;
    }
    return !is(DFU_XML_END, element);
  }

  // Skips the element whose start tag was read last, up to its end tag. Returns false if the file
  // ends before that.
  bool skipElement() {
    std::vector<int32_t> open = {xml_->token.id};
    while (!open.empty()) {
      if (!next()) {
        dfuXmlError(xml_, DFU_XML_END, open.back());
        return false;
      }
      if (xml_->token.type == DFU_XML_START) open.push_back(xml_->token.id);
      if (xml_->token.type != DFU_XML_END) continue;
      expect(DFU_XML_END, open.back());
      open.pop_back();
    }
    return true;
  }

  bool skip() { return xml_->token.type != DFU_XML_START || skipElement(); }

  // Reports and skips something that doesn't belong into the element whose number is `element`. It
  // may be a misspelt change of the product, so the description is faulty. But attributes of most
  // elements only inform, and other programs may have added some.
  bool skipUnexpected(int32_t element) {
    const bool informs =
        xml_->token.type == DFU_XML_ATTRIBUTE && element != ID && element != PARAMETER;
    if (!informs) file_->isFaulty = true;
    dfuXmlError(xml_, DFU_XML_END, element);
    return skip();
  }

  bool readBody(ddplComponent* component, int32_t element) {
    while (nextWithin(element)) {
      if (!readBodyItem(component, element)) return false;
    }
    return whole_;
  }

  bool readBodyItem(ddplComponent* component, int32_t element) {
    if (isAttribute(GENERATOR_INFO)) {
      dpgReplaceText(&component->generatorInfo, text());
      return true;
    }
    if (xml_->token.type != DFU_XML_START) return skipUnexpected(element);
    switch (xml_->token.id) {
      case REQUEST_ACTION:
        return readActions(component);
      case SOURCE:
        return readPlace(&component->location, &component->source, SOURCE);
      case DESTINATION:
        return readPlace(nullptr, &component->destination, DESTINATION);
      case PARAMETER:
        return readParameter(component);
      case COMPONENT:
        return readComponent(addChild(component, DDPL_COMPONENT));
      case DRAWING:
        return readNested(addChild(component, DDPL_DRAWING), DRAWING);
      case REFERENCE:
        return readNested(addChild(component, DDPL_REFERENCE), REFERENCE);
      case REPLACE:
        return readNested(addReplacement(component), REPLACE);
      default:
        return skipUnexpected(element);
    }
  }

  static ddplComponent* create(ddplKind kind) {
    auto* component = static_cast<ddplComponent*>(dpgCalloc(1, sizeof(ddplComponent)));
    component->kind = kind;
    return component;
  }

  static ddplComponent* addChild(ddplComponent* parent, ddplKind kind) {
    ddplComponent* child = create(kind);
    ddplComponentAddChild(parent, child);
    return child;
  }

  ddplComponent* addReplacement(ddplComponent* component) {
    ddplComponentDelete(file_, component->replacement);
    component->replacement = create(DDPL_REPLACE);
    component->replacement->parent = component;
    return component->replacement;
  }

  bool readNested(ddplComponent* component, int32_t element) {
    if (depth_ == kDeepest) {
      dpgError(TOO_DEEP, 1, "Components are nested too deeply in file %s line %d\n", xml_->name,
               xml_->token.line);
      return false;
    }
    depth_++;
    const bool read = readBody(component, element);
    depth_--;
    return read;
  }

  bool readComponent(ddplComponent* component) {
    while (nextWithin(COMPONENT)) {
      const bool read = isStart(ID)      ? readId(component)
                        : isStart(MODEL) ? readNested(component, MODEL)
                                         : skipUnexpected(COMPONENT);
      if (!read) return false;
    }
    return whole_;
  }

  bool readId(ddplComponent* component) {
    std::string id;
    int state = DDPL_STATE_NORMAL;
    while (nextWithin(ID)) {
      if (isAttribute(STATE)) {
        state = indexOf(ddplStateNames, text());
        if (state < 0) {
          dpgWarning(1,
                     "Unknown component state \"%s\" in file %s line %d: the component stays as it "
                     "is; there are %s\n",
                     text(), xml_->name, xml_->token.line, listed(ddplStateNames).c_str());
          state = DDPL_STATE_NORMAL;
        }
      } else if (xml_->token.type == DFU_XML_TEXT) {
        id = text();
      } else if (!skipUnexpected(ID)) {
        return false;
      }
    }
    int32_t number = 0;
    const char* const end = id.data() + id.size();
    const auto [rest, error] = std::from_chars(id.data(), end, number);
    if (error != std::errc() || rest != end) {
      dpgError(WRONG_NUMBER, 1, "The component <id> \"%s\" is no whole number in file %s line %d\n",
               id.c_str(), xml_->name, xml_->token.line);
      file_->isFaulty = true;
    }
    const auto count = static_cast<size_t>(component->idCount);
    // The arrays have room for 1, 2, 4, 8 ... ids. If the number of ids is one of these, they are
    // full and get twice the size.
    if (std::has_single_bit(count) || count == 0) {
      const size_t room = std::max<size_t>(2 * count, 1);
      component->ids = static_cast<char**>(dpgRealloc(component->ids, room * sizeof(char*)));
      component->states =
          static_cast<ddplState*>(dpgRealloc(component->states, room * sizeof(ddplState)));
    }
    component->ids[count] = dpgStrdup(id.c_str());
    component->states[count] = static_cast<ddplState>(state);
    component->idCount++;
    return whole_;
  }

  bool readActions(ddplComponent* component) {
    while (nextWithin(REQUEST_ACTION)) {
      if (isAttribute(NAME)) {
        const int action = indexOf(ddplActionNames, text());
        if (action >= 0) {
          component->actions |= 1u << action;
        } else {
          dpgWarning(1,
                     "Unknown reqaction \"%s\" in file %s line %d: it is ignored; there are %s\n",
                     text(), xml_->name, xml_->token.line, listed(ddplActionNames).c_str());
        }
        continue;
      }
      dpgWarning(2, "Skipping token <%s>\n", dfuXmlTokenName(xml_));
      if (!skip()) return false;
    }
    file_->actions |= component->actions;
    return whole_;
  }

  // Reads the element <src> or <dst>, which names a model; `element` is its number. `location`
  // receives the name and may be null. `shown` receives the name without its password. Returns
  // false if the rest of the file can't be read.
  bool readPlace(char** location, char** shown, int32_t element) {
    while (nextWithin(element)) {
      if (!(isStart(LOCATION) ? readLocation(location, shown) : skipUnexpected(element)))
        return false;
    }
    return whole_;
  }

  bool readLocation(char** location, char** shown) {
    std::string name, cadName;
    bool hasOthers = false;
    while (nextWithin(LOCATION)) {
      if (isAttribute(CAD_NAME)) {
        cadName = text();
      } else if (isAttribute(NAME)) {
        if (name.empty()) name = text();
      } else if (!isAttribute(ID) && !isAttribute(NUMBER) && !isAttribute(PART_ID)) {
        hasOthers = true;
        if (!skipUnexpected(LOCATION)) return false;
      }
    }
    const std::string& found = cadName.empty() ? name : cadName;
    if (found.empty()) {
      file_->isFaulty |= hasOthers;  // one of them may be the misspelt name
      return whole_;
    }
    if (location) dpgReplaceText(location, found.c_str());
    std::string masked(found.size() + sizeof "***", '\0');
    dpgPasswordMask(found.c_str(), masked.data(), masked.size());
    if (*shown && strcmp(*shown, masked.c_str()) != 0) {
      dpgWarning(1, "Two <location> for one model in file %s line %d: [%s] counts, not [%s]\n",
                 xml_->name, xml_->token.line, masked.c_str(), *shown);
    }
    dpgReplaceText(shown, masked.c_str());
    return whole_;
  }

  bool readParameter(ddplComponent* component) {
    std::unique_ptr<ddplParameter, DeleteParameter> parameter(ddplParameterCreate());
    bool hasCadName = false;
    bool hasValue = false;
    while (nextWithin(PARAMETER)) {
      if (isAttribute(CAD_NAME) || (isAttribute(NAME) && !hasCadName)) {
        hasCadName = isAttribute(CAD_NAME);
        dpgReplaceText(&parameter->name, text());
      } else if (isAttribute(GENERATOR_INFO)) {
        dpgReplaceText(&parameter->generatorInfo, text());
      } else if (isAttribute(TYPE)) {
        setType(parameter.get());
      } else if (xml_->token.type == DFU_XML_TEXT) {
        setValue(parameter.get(), text());
        hasValue = true;
      } else if (!isAttribute(NAME) && !skipUnexpected(PARAMETER)) {
        return false;
      }
    }
    if (!whole_) return false;
    if (!parameter->name || parameter->type == DDPL_TYPE_UNSET) {
      dpgError(DATA_MISSING, 1, "Data missing for <parameter> in file %s line %d\n", xml_->name,
               xml_->token.line);
      file_->isFaulty = true;
      return true;
    }
    // Without a value, a boolean is false, a text is empty, and a number is refused.
    if (!hasValue && parameter->type != DDPL_TYPE_BOOLEAN) setValue(parameter.get(), "");
    refuseContradiction(component, parameter.get());
    ddplComponentAddParameter(component, parameter.release());
    return true;
  }

  void refuseContradiction(const ddplComponent* component, const ddplParameter* parameter) {
    for (const ddplParameter* other = component->parameters; other; other = other->next) {
      if (strcmp(other->name, parameter->name) != 0 || ddplParameterCmp(other, parameter) == 0) {
        continue;
      }
      dpgError(TWO_VALUES, 1, "The <parameter> \"%s\" has two values in file %s line %d\n",
               parameter->name, xml_->name, xml_->token.line);
      file_->isFaulty = true;
    }
  }

  void setType(ddplParameter* parameter) {
    if (parameter->type == DDPL_TYPE_STRING) free(parameter->value.string);
    parameter->value = {};
    parameter->type = typeOf(text());
    if (parameter->type == DDPL_TYPE_UNSET) {
      dpgError(UNKNOWN_TYPE, 1,
               "Unknown <parameter> parameter data type \"%s\" in file %s line %d\n", text(),
               xml_->name, xml_->token.line);
    }
  }

  void setValue(ddplParameter* parameter, const char* text) {
    switch (parameter->type) {
      case DDPL_TYPE_UNSET:
        dpgError(TYPE_MISSING, 1, "Data type for <parameter> has not been set in file %s line %d\n",
                 xml_->name, xml_->token.line);
        break;
      case DDPL_TYPE_BOOLEAN:
        if (strcmp(text, "true") == 0 || strcmp(text, "false") == 0) {
          parameter->value.boolean = text[0] == 't';
        } else {
          dpgError(UNKNOWN_BOOLEAN, 1, "Unknown boolean value \"%s\"\n", text);
          file_->isFaulty = true;
        }
        break;
      case DDPL_TYPE_DOUBLE:
        if (!parseNumber(text, &parameter->value.number))
          refuseNumber(text, "number, such as 55.5");
        break;
      case DDPL_TYPE_INTEGER: {
        double number = 0;
        if (parseNumber(text, &number) && std::trunc(number) == number && number >= INT32_MIN &&
            number <= INT32_MAX) {
          parameter->value.integer = static_cast<int32_t>(number);
        } else {
          refuseNumber(text, "whole number");
        }
        break;
      }
      case DDPL_TYPE_STRING:
        dpgReplaceText(&parameter->value.string, text);
        break;
    }
  }

  void refuseNumber(const char* text, const char* expected) {
    dpgError(WRONG_NUMBER, 1, "The <parameter> value \"%s\" is no %s in file %s line %d\n", text,
             expected, xml_->name, xml_->token.line);
    file_->isFaulty = true;
  }

  dfuFile* xml_;
  ddplFile* file_;
  bool whole_ = true;
  int depth_ = 0;
};

}  // namespace

ddplFile* ddplFileRead(const char* name) {
  if (!plat::IsRegular(name)) return nullptr;
  const std::unique_ptr<dfuFile, CloseXml> xml(dfuXmlFileOpen(name, nullptr, DFU_READ, words));
  if (!xml) return nullptr;
  dfuXmlTokenRead(xml.get());
  if (xml->token.type != DFU_XML_START || xml->token.id != REQUEST) {
    const bool isReported = xml->token.type == DFU_XML_ERROR;
    if (!isReported) dfuXmlError(xml.get(), DFU_XML_START, REQUEST);
    return nullptr;
  }
  auto* file = static_cast<ddplFile*>(dpgCalloc(1, sizeof(ddplFile)));
  file->model = static_cast<ddplComponent*>(dpgCalloc(1, sizeof(ddplComponent)));
  if (!Reader(xml.get(), file).readFile()) {
    ddplFileDelete(file);
    return nullptr;
  }
  if (dpgMonitorIsOn(ddplModule, DDPL_MONITOR_TREE)) {
    dpgPrint("ddpl Tree for [%s]\n\n", name);
    ddplFileDump(file);
  }
  return file;
}
