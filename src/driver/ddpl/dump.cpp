// Prints product-link descriptions to the log.

#include <string>

#include "driver/ddpl/file.h"
#include "driver/ddpl/names.h"
#include "driver/ddpl/tree.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"

namespace {

// The blank is printed right-aligned in a field of `indent` characters, which gives the
// indentation. Even an indent of 0 would print one blank, so ddplFileDump writes its outermost
// lines with dpgPrint itself.
void print(int32_t indent, const std::string& line) {
  dpgPrint("%*c%s\n", indent, ' ', line.c_str());
}

// A null value prints no line at all, while an empty text still prints its label. Callers pad the
// labels to equal length so that the colons line up.
void printField(int32_t indent, const char* label, const char* value) {
  if (value) print(indent, label + std::string(": ") + value);
}

// The type decides which member of the value may be read. Doubles get six significant digits, so
// 1.0000005 appears as 1.
std::string valueOf(const ddplParameter* parameter) {
  char number[32];
  switch (parameter->type) {
    case DDPL_TYPE_BOOLEAN:
      return parameter->value.boolean ? "true" : "false";
    case DDPL_TYPE_DOUBLE:
      snprintf(number, sizeof number, "%g", parameter->value.number);
      return number;
    case DDPL_TYPE_INTEGER:
      return std::to_string(parameter->value.integer);
    default:
      return dpgEmptyIfNull(parameter->value.string);
  }
}

// Calls ddplComponentDump, which calls this again for children and replacements, so the depth of
// recursion is that of the tree.
void printBlock(int32_t indent, const char* kind, const ddplComponent* component) {
  print(indent, std::string(kind) + " {");
  ddplComponentDump(component, indent + 2);
  print(indent, "}");
}

}  // namespace

void ddplParameterDump(const ddplParameter* parameter, int32_t indent) {
  // The type is the index, so the order must be that of ddplType.
  constexpr const char* kTypes[] = {"<UNSET>", "bool", "double", "int", "string"};
  print(indent, "Parameter {");
  printField(indent + 2, "Name          ", parameter->name);
  printField(indent + 2, "GeneratorInfo ", parameter->generatorInfo);
  printField(indent + 2, "Type          ", kTypes[parameter->type]);
  if (parameter->type != DDPL_TYPE_UNSET) {
    printField(indent + 2, "Value         ", valueOf(parameter).c_str());
  }
  print(indent, "}");
}

void ddplComponentDump(const ddplComponent* component, int32_t indent) {
  constexpr const char* kKinds[] = {"Component", "Drawing", "Reference", "Replace"};
  printField(indent, "GeneratorInfo ", component->generatorInfo);
  if (component->idCount > 0) {
    std::string ids, states;
    for (int32_t i = 0; i < component->idCount; i++) {
      ids += std::string(" ") + component->ids[i];
      states += std::string(" ") + ddplStateNames[component->states[i]];
    }
    print(indent, "ID List       :" + ids);
    print(indent, "ID State      :" + states);
  }
  if (component->actions != 0) {
    std::string actions;
    // Names appear in the order of their bits, not that of the description. STEP has index 6 and
    // is printed if 0x40 is set.
    for (size_t i = 0; i < std::size(ddplActionNames); i++) {
      if (component->actions & 1u << i) actions += std::string(" ") + ddplActionNames[i];
    }
    print(indent, "Action list   :" + actions);
  }
  printField(indent, "Source        ", component->source);
  printField(indent, "Destination   ", component->destination);
  for (const ddplParameter* p = component->parameters; p; p = p->next) ddplParameterDump(p, indent);
  for (const ddplComponent* child = component->children; child; child = child->next) {
    printBlock(indent, kKinds[child->kind], child);
  }
  // A replacement hangs on its own pointer, not in the list of children, so the loop above doesn't
  // reach it.
  if (component->replacement) printBlock(indent, "Replace", component->replacement);
}

void ddplFileDump(const ddplFile* file) {
  dpgPrint("XML File {\n");
  printField(2, "GeneratorInfo ", file->generatorInfo);
  print(2, "Model {");
  ddplComponentDump(file->model, 4);
  print(2, "}");
  dpgPrint("}\n");
}
