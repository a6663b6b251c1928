// The trace of the plug-in's calls. Each call has one line with its arguments, its status and its
// results. Calls that the plug-in makes within a callback are indented.
//
//   ZemMdlTypeGet(frame.asm) = 0, 1
#pragma once

#include <cstdio>
#include <string>

#include "host/interface/zem.h"

namespace host::trace {

extern FILE* file;  // null: no trace

void open(const char* function);
void close(const char* function, int status);
void endLine();

void showIn(int value);
void showIn(double value);
void showIn(const char* text);
void showIn(const char16_t* text);
void showIn(ZemMdl model);
void showIn(ZemSurface surface);
void showIn(ZemEdge edge);
void showIn(ZemCurve curve);
void showIn(const ZemModelitem* item);
void showIn(const ZemAsmcomppath* path);

void showOut(int* value);
void showOut(double* value);
void showOut(char** text);
void showOut(char16_t* text);
void showOut(ZemMdl* model);
void showOut(ZemModelitem* item);
void showOut(ZemColor* colour);
void showOut(ZemAppearanceProps* appearance);
void showOut(ZemAppearanceProps** appearances);

// The trace lists the plug-in's calls with their arguments, such as numbers, texts and items.
// Arguments of all other types are left out: callbacks, the caller's data, arrays and opaque
// handles.
template <class T>
void showIn(T) {}
template <class T>
void showOut(T) {}

template <class... P>
void begin(const char* function, P... arguments) {
  if (!file) return;
  open(function);
  (showIn(arguments), ...);
}

template <class... P>
void end(const char* function, int status, P... arguments) {
  if (!file) return;
  close(function, status);
  if (status == 0) (showOut(arguments), ...);
  endLine();
}

// Collects one line of the trace as a text instead of printing it. Exported files hold such a line:
// a call with its arguments, without the results.
class Line {
 public:
  Line();
  ~Line();
  Line(const Line&) = delete;
  std::string text();

 private:
  FILE* traced_;
  char* text_ = nullptr;
  size_t size_ = 0;
};

template <class... P>
std::string describe(const char* function, P... arguments) {
  Line line;
  fprintf(file, "%s(", function);
  (showIn(arguments), ...);
  return line.text();
}

}  // namespace host::trace
