#include "host/standin/trace.h"

#include <cstdio>
#include <cstdlib>
#include <string>

#include "host/standin/curves.h"
#include "host/standin/edges.h"
#include "host/standin/memory.h"
#include "platform/plat/text.h"

namespace host::trace {

FILE* file = nullptr;

namespace {

int depth = 0;
bool isLineOpen = false;
int wideTextsToPassword = 0;  // counts the wide texts up to the one that is a password; 0: none
const char* separator = "";

void indent() {
  for (int i = 0; i < depth; i++) fputs("  ", file);
}

void add(const std::string& text) {
  fprintf(file, "%s%s", separator, text.c_str());
  separator = ", ";
}

std::string quote(const std::string& text) { return std::string("\"").append(text) += "\""; }

void addRgb(const double rgb[3]) {
  char text[96];
  snprintf(text, sizeof text, "rgb(%g, %g, %g)", rgb[0], rgb[1], rgb[2]);
  add(text);
}

std::string nameOf(ZemMdl handle) {
  auto model = reinterpret_cast<const Model*>(handle);
  return model ? model->fileName() : "none";
}

}  // namespace

void open(const char* function) {
  const std::string name = function;
  wideTextsToPassword = name == "ZemBrowserAuthenticate"          ? 2
                        : name == "ZemServerImpexoptsPasswordSet" ? 1
                                                                  : 0;
  if (isLineOpen) fputs(") …\n", file);
  indent();
  fprintf(file, "%s(", function);
  separator = "";
  isLineOpen = true;
  depth++;
}

void close(const char* function, int status) {
  depth--;
  if (!isLineOpen) {
    indent();
    fprintf(file, "%s(…", function);
  }
  fprintf(file, ") = %d", status);
  separator = ", ";
}

void endLine() {
  fputs("\n", file);
  isLineOpen = false;
}

Line::Line() : traced_(file) {
  file = open_memstream(&text_, &size_);
  if (!file) abort();
  separator = "";
}

Line::~Line() {
  fclose(file);
  file = traced_;
  separator = ", ";
  free(text_);
}

std::string Line::text() {
  fputs(")\n", file);
  fflush(file);
  return text_;
}

void showIn(int value) { add(std::to_string(value)); }
void showIn(double value) {
  char text[32];
  snprintf(text, sizeof(text), "%g", value);
  add(text);
}
void showIn(const char* text) { add(text ? quote(text) : "none"); }
void showIn(const char16_t* text) {
  const bool isPassword = wideTextsToPassword > 0 && --wideTextsToPassword == 0;
  if (isPassword) return add("***");
  std::string shown = text ? plat::ToUtf8(text) : "";
  const std::string marker = ":passwd:";
  const size_t password = shown.find(marker);
  if (password != std::string::npos) shown.replace(password + marker.size(), shown.size(), "***");
  add(text ? quote(shown) : "none");
}
void showIn(ZemMdl model) { add(nameOf(model)); }
void showIn(ZemSurface surface) {
  if (!surface) return add("none");
  add("face " + std::to_string(reinterpret_cast<const Face*>(surface)->id));
}
void showIn(ZemEdge edge) {
  if (!edge) return add("none");
  add("edge " + std::to_string(reinterpret_cast<const Edge*>(edge)->id));
}
void showIn(ZemCurve curve) {
  if (!curve) return add("none");
  add("curve " + std::to_string(reinterpret_cast<const FreeCurve*>(curve)->id));
}
void showIn(const ZemModelitem* item) {
  if (!item) return add("none");
  char numbers[32];
  snprintf(numbers, sizeof(numbers), "{%d, %d, ", item->type, item->id);
  add(numbers + nameOf(item->owner) + "}");
}
void showIn(const ZemAsmcomppath* path) {
  if (!path) return add("none");
  std::string text = nameOf(path->owner);
  for (int i = 0; i < path->count; i++) text.append("/") += std::to_string(path->ids[i]);
  add(text);
}

void showOut(int* value) { showIn(*value); }
void showOut(double* value) { showIn(*value); }
void showOut(char** text) { showIn(const_cast<const char*>(*text)); }
void showOut(char16_t* text) { showIn(const_cast<const char16_t*>(text)); }
void showOut(ZemMdl* model) { showIn(*model); }
void showOut(ZemModelitem* item) { showIn(const_cast<const ZemModelitem*>(item)); }
void showOut(ZemColor* colour) {
  if (colour->method == 2) return addRgb(colour->rgb);
  add("colour " + std::to_string(colour->index));
}
void showOut(ZemAppearanceProps* appearance) { addRgb(appearance->color); }
void showOut(ZemAppearanceProps** appearances) {
  const int count = *appearances ? arraySize(*appearances) : 0;
  for (int i = 0; i < count; i++) addRgb((*appearances)[i].color);
}

}  // namespace host::trace
