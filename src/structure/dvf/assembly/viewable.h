// Drawings, documents and pictures that are attached to a node.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfViewable;

enum dvfViewableKind : uint8_t {
  DVF_VIEWABLE_DRAWING = 1,
  DVF_VIEWABLE_DOCUMENT = 2,
  DVF_VIEWABLE_IMAGE = 3,
  DVF_VIEWABLE_DATA = 4,
  DVF_VIEWABLE_OLE = 5,
  DVF_VIEWABLE_ECAD = 6,
  DVF_VIEWABLE_ILLUSTRATION = 7,
  DVF_VIEWABLE_THUMBNAIL = 8,
  DVF_VIEWABLE_ILLUSTRATION_3D = 9,
  DVF_VIEWABLE_SCHEMATIC = 10,
};

struct dvfSheet {
  dvfSheet* next;
  uint8_t paperSize;
  uint8_t orientation;
  float width;
  float height;
  uint8_t unit;
  char* name;
};

struct dvfDrawing {
  uint8_t notFirst;  // another sheet of the same drawing comes before (notFirst) or after (notLast)
  uint8_t notLast;
  dvfSheet* sheets;
};

struct dvfEcadData {
  uint8_t type;
};

struct dvfViewableFile {
  dvfViewableFile* next;
  dvfViewable* owner;
  char* fileName;
  char* relativePath;
  char* alternativeName;
};

struct dvfLanguageInfo {
  dvfLanguageInfo* next;  // for the viewable's own language: the source language of its translation
  dvfViewable* owner;
  char* code;
  char* xliffFile;
  char* publishName;
};

struct dvfViewable {
  dvfViewable* next;
  dvfAssembly* owner;
  char* fileName;
  char* name;
  char* originalName;
  char* thumbnailName;
  dvfViewableFile* files;
  dvfLanguageInfo* language;
  dvfDrawing* drawing;  // only for drawings; null until a field is set
  dvfEcadData* ecad;    // only for electronic boards; may be null
  int32_t index;        // in a package
  int32_t type;
  uint8_t kind;  // DVF_VIEWABLE_...
};

dvfViewable* dvfViewableCreate(uint8_t kind);
dvfViewable* dvfViewableCreateEmpty();
void dvfViewableDelete(dvfViewable* viewable);
void dvfViewableDetach(dvfViewable* viewable);
void dvfAssemblyAddViewable(dvfAssembly* node, dvfViewable* viewable);
void dvfViewableSetFileName(dvfViewable* viewable, const char* fileName);
void dvfViewableSetName(dvfViewable* viewable, const char* name);

// ---- Sheets of a drawing

dvfSheet* dvfViewableAddSheet(dvfViewable* viewable);
dvfSheet* dvfViewableFirstSheet(const dvfViewable* viewable);
// Removes a sheet from a drawing without freeing it. Returns true on success, false if the drawing
// doesn't have this sheet.
bool dvfViewableDetachSheet(dvfViewable* viewable, dvfSheet* sheet);
void dvfViewableRemoveSheet(dvfViewable* viewable, dvfSheet* sheet);
void dvfViewableFreeSheets(dvfViewable* viewable);
void dvfSheetSetName(dvfSheet* sheet, const char* name);

void dvfViewableSetNotFirst(dvfViewable* viewable, uint8_t value);
void dvfViewableSetNotLast(dvfViewable* viewable, uint8_t value);
uint8_t dvfViewableGetNotFirst(const dvfViewable* viewable);
uint8_t dvfViewableGetNotLast(const dvfViewable* viewable);

// ---- Additional files and languages

dvfViewableFile* dvfViewableFileCreate();
void dvfViewableAddFile(dvfViewable* viewable, dvfViewableFile* file);
void dvfViewableDetachFile(dvfViewableFile* file);
void dvfViewableDeleteFile(dvfViewableFile* file);
void dvfFileRecordsFree(dvfViewableFile* first);  // frees a whole chain

void dvfViewableSetLangInfo(dvfViewable* viewable, const char* code, const char* xliffFile,
                            const char* publishName);
void dvfViewableAddSrcLangInfo(dvfViewable* viewable, const char* code, const char* xliffFile,
                               const char* publishName);
