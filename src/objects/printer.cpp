// Values as indented text.
#include <fstream>
#include <iostream>
#include <locale>
#include <sstream>

#include "objects/traverser.h"

namespace {

// Writes while cipTraverse walks the value and calls these methods. Each bracket opened raises
// indent_ and the matching leave method lowers it, so the two must stay paired. With a step of 2,
// a sequence of 7 and 8 gives the type's name, then "[", "  0 : 7", "  1 : 8" and "]", each on its
// own line.
class Printer : public cipTraverser {
 public:
  Printer(std::ostream& output, unsigned step) : output_(output), step_(step) {}

  xvisit visitSimple(const xany& value) override {
    switch (value.getKind()) {
      case XANY_INT:
        return write(static_cast<xint>(value));
      case XANY_LONG:
        return write(static_cast<xlong>(value));
      case XANY_BYTE:
        // As a char, the byte is written as a character: 65 appears as A.
        return write(static_cast<char>(static_cast<xbyte>(value)));
      case XANY_SHORT:
        return write(static_cast<xshort>(value));
      case XANY_BOOL:
        return write(static_cast<xbool>(value) ? "true" : "false");
      case XANY_REAL:
        // The digits depend on the precision of the stream. With the default of 6, 3.14159265 is
        // written as 3.14159.
        return write(static_cast<xreal>(value));
      case XANY_STRING:
        return write('"', static_cast<xstring>(value).c_str(), '"');
      default:
        return write("nil");
    }
  }
  xvisit visitEnum(const xrttienum& type, xint value) override {
    return write(type.getValueName(value));
  }

  xvisit enterObject(const xrttiobject& type, xobject*) override {
    // The other kinds get their name and brackets from their own enter methods, such as
    // enterStruct. leaveObject must test the same condition, or indent_ would get out of step.
    return type.kind() == xrttikind::object ? open(type, '{') : XVISIT_CONTINUE;
  }
  xvisit leaveObject(const xrttiobject& type, xobject*) override {
    return type.kind() == xrttikind::object ? close('}') : XVISIT_CONTINUE;
  }

  xvisit enterStruct(const xrttistruct& type, xobject*) override { return open(type, '{'); }
  xvisit leaveStruct(const xrttistruct&, xobject*) override { return close('}'); }
  xvisit enterAttribute(const xrttistruct& type, const xrttiattr& attribute, xobject*) override {
    // This has to come before the label, which would already have written the attribute's name.
    if (xrttiHasMetaAttr(type, attribute.name, "cipPrintSkip")) return XVISIT_SKIP;
    return label(attribute.name);
  }

  xvisit enterSequence(const xrttisequence& type, xobject*) override { return open(type, '['); }
  xvisit leaveSequence(const xrttisequence&, xobject*) override { return close(']'); }
  xvisit enterElement(const xrttisequence&, int index, xobject*) override { return label(index); }

  xvisit enterDictionary(const xrttidictionary& type, xobject*) override { return open(type, '{'); }
  xvisit leaveDictionary(const xrttidictionary&, xobject*) override { return close('}'); }
  xvisit enterEntry(const xrttidictionary&, const xstring& key, xobject*) override {
    newLine();
    return write('"', key.c_str(), "\" : ");
  }

  xvisit enterArray(const xrttiarray& type, xobject*) override { return open(type, '['); }
  xvisit leaveArray(const xrttiarray&, xobject*) override { return close(']'); }
  // An inner dimension has no type name to show, so open doesn't fit: the bracket follows the
  // label on the same line. The indent is raised by hand for the close in leaveDimension.
  xvisit enterDimension(const xrttiarray&, int dimension, std::span<const xint> indices,
                        xobject*) override {
    label(indices[dimension]);
    indent_++;
    return write('[');
  }
  xvisit leaveDimension(const xrttiarray&, int, std::span<const xint>, xobject*) override {
    return close(']');
  }
  xvisit enterCell(const xrttiarray&, std::span<const xint> indices, xobject*) override {
    return label(indices.back());
  }

  xvisit enterUnion(const xrttiunion& type, xobject*) override { return open(type, '{'); }
  xvisit leaveUnion(const xrttiunion&, xobject*) override { return close('}'); }
  xvisit enterDiscriminator(const xrttiunion&, const xrttiattr& discriminator, xobject*) override {
    return label(discriminator.name);
  }
  xvisit enterMember(const xrttiunion&, const xrttiattr* member, xobject*) override {
    // Without a member there is no name for a label. The message takes its place, and the
    // traversal is told to stop.
    if (member) return label(member->name);
    newLine();
    write("Unknown union attribute");
    return XVISIT_ABORT;
  }

  xvisit visitError(const char* message, xthrowable*) override {
    return write("<ERROR: ", message, '>');
  }
  xvisit visitRepeated(xobject*) override { return write("<printed>"); }

 private:
  // Writes the parts in order. It returns XVISIT_CONTINUE so that a visit method can end with a
  // call of it.
  template <class... Parts>
  xvisit write(const Parts&... parts) {
    (output_ << ... << parts);
    return XVISIT_CONTINUE;
  }
  // Starts the next item. With an indent_ of 2 and a step of 4 the new line begins with 8 spaces;
  // in single-line mode one space replaces both the break and the indentation.
  void newLine() {
    if (step_ == kSingleLine) {
      write(' ');
    } else {
      write('\n', std::string(size_t(indent_) * step_, ' '));
    }
  }
  template <class Name>
  xvisit label(const Name& name) {
    newLine();
    return write(name, " : ");
  }
  // The bracket goes on a line of its own at the outer level, because the line is started before
  // indent_ is raised.
  xvisit open(const xrtti& type, char bracket) {
    write(type.name());
    newLine();
    indent_++;
    return write(bracket);
  }
  xvisit close(char bracket) {
    // Lowered before the line is started, so that the closing bracket stands in the same column as
    // the opening one.
    indent_--;
    newLine();
    return write(bracket);
  }

  std::ostream& output_;
  const unsigned step_;
  // Counts open brackets, not spaces; newLine multiplies it by the step.
  int indent_ = 0;
};

}  // namespace

void cipPrint(const xany& value, std::ostream& output, unsigned step) {
  // Without this, numbers would be written as the host's locale wants them, such as 1,000 for 1000.
  const std::locale before = output.imbue(std::locale::classic());
  Printer printer(output, step);
  cipTraverse(value, printer);
  // The stream belongs to the caller, so it gets its own locale back.
  output.imbue(before);
}

xstring cipPrintToString(const xany& value) {
  std::ostringstream stream;
  cipPrint(value, stream);
  return stream.str().c_str();
}

// Without a path the keys go to standard output. A null or uninit object returns before the file
// is opened, so an existing file is left as it was; for an object of another kind the file is
// opened and receives the message.
void cipPrintDictionaryKeys(xobject* object, const char* path) {
  if (!xisobject(object)) return;
  std::ofstream file;
  if (path) file.open(path);
  std::ostream& output = path ? file : std::cout;
  const xrtti& type = object->getRtti();
  if (type.kind() != xrttikind::dictionary) {
    output << "Type \"" << type.name() << "\" is not a dictionary" << std::endl;
    return;
  }
  output << "Dictionary \"" << type.name() << "\" keys: \n";
  const auto& dictionary = xrttiAs<xrttidictionary>(type);
  // Runs over slots, not entries. getKeyAt returns false for a slot without a key, so a capacity
  // of 8 with 3 entries gives 3 lines.
  for (int i = 0; i < dictionary.getCapacity(object); i++) {
    xstring key;
    if (dictionary.getKeyAt(object, i, key)) output << key.c_str() << '\n';
  }
  output.flush();
}
