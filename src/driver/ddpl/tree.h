// The components of a product-link description, what is to be made of them, and functions that
// visit them.
#pragma once

#include <cstdint>

struct ddplFile;
struct ddplComponent;

enum ddplKind : int32_t {
  DDPL_COMPONENT = 0,
  DDPL_DRAWING = 1,
  DDPL_REFERENCE = 2,
  DDPL_REPLACE = 3,
};

enum ddplAction : uint32_t {
  DDPL_ACTION_UPLOAD = 0x1,
  DDPL_ACTION_KSTEL = 0x2,
  DDPL_ACTION_IGES = 0x4,
  DDPL_ACTION_VRML = 0x8,
  DDPL_ACTION_DWG = 0x10,
  DDPL_ACTION_DXF = 0x20,
  DDPL_ACTION_STEP = 0x40,
  DDPL_ACTION_ACIS = 0x80,
  DDPL_ACTION_DRAXON = 0x100,
  DDPL_ACTION_CATIA = 0x200,
  DDPL_ACTION_CATIA_DIRECT = 0x400,
  DDPL_ACTION_CATIA_FACETS = 0x800,
  DDPL_ACTION_SLA_ASCII = 0x1000,
  DDPL_ACTION_SLA_BINARY = 0x2000,
  DDPL_ACTION_VDA = 0x4000,
  DDPL_ACTION_TIFF = 0x8000,
};

enum ddplState : int32_t { DDPL_STATE_NORMAL = 0, DDPL_STATE_SUPPRESS = 1, DDPL_STATE_DELETE = 2 };

enum ddplType : int32_t {
  DDPL_TYPE_UNSET = 0,
  DDPL_TYPE_BOOLEAN = 1,
  DDPL_TYPE_DOUBLE = 2,
  DDPL_TYPE_INTEGER = 3,
  DDPL_TYPE_STRING = 4,
};

struct ddplParameter {
  ddplParameter* next;
  ddplComponent* owner;  // null while it is in no list
  char* name;
  char* generatorInfo;
  ddplType type;
  union {
    uint8_t boolean;
    double number;
    int32_t integer;
    char* string;  // owned
  } value;
};

// A component of the product. It owns its texts and lists, which may be null.
struct ddplComponent {
  ddplComponent* next;
  ddplComponent* parent;
  ddplComponent* replacement;  // of the kind DDPL_REPLACE; replaces this one in the result
  ddplComponent* children;     // of all kinds, in the order of the file
  ddplComponent* lastChild;    // null if unknown
  ddplParameter* parameters;
  ddplKind kind;
  uint32_t actions;  // DDPL_ACTION_...
  int32_t idCount;
  char** ids;         // ids of its occurrences in the parent
  ddplState* states;  // state of each id
  char* location;     // only for the host, as it may contain a password
  char* source;       // `location` without the password
  char* destination;  // comes from outside: use only its last part as a file name
  char* generatorInfo;
  char* fullPath;  // for the conversion's own use, freed with the component
  void* client;    // for the conversion's own use
};

// ---- Components

// Makes a component the last child of `parent`, and removes it from its former parent.
void ddplComponentAddChild(ddplComponent* parent, ddplComponent* child);
void ddplComponentUnlink(ddplComponent* component);
// Deletes a component and everything below it.
void ddplComponentDelete(ddplFile* file, ddplComponent* component);
bool ddplComponentHasDrawing(const ddplComponent* component);
bool ddplComponentHasReference(const ddplComponent* component);
void ddplComponentDump(const ddplComponent* component, int32_t indent);

// ---- Parameters

ddplParameter* ddplParameterCreate();
ddplParameter* ddplParameterCopy(const ddplParameter* parameter);  // copies name, type and value
void ddplParameterDelete(ddplParameter* parameter);
void ddplParameterUnlink(ddplParameter* parameter);
void ddplComponentAddParameter(ddplComponent* component, ddplParameter* parameter);
// Returns 0 if two parameters have equal names, types and values, and another value if they differ.
int ddplParameterCmp(const ddplParameter* a, const ddplParameter* b);
void ddplParameterDump(const ddplParameter* parameter, int32_t indent);

// ---- Visits
//
// The functions below call `visitor` for each component, before or after everything below it.
// Components of all kinds are visited. The visitor returns 1 to continue. Any other value ends the
// visit and becomes its result. The functions return 1 when all components were visited, and -1
// when `visitor` is null. If a component has a replacement, only that is visited, except in the
// "Src" functions, which ignore replacements.

using ddplVisitor = int (*)(ddplFile* file, ddplComponent* component, void* data);

int iddplComponentVisitComponents(ddplFile* file, ddplComponent* first, ddplVisitor visitor,
                                  bool beforeChildren, bool takeReplacements, void* data);

// These two functions call `visitor` for all components below the root: with `beforeChildren`
// before the components below each one, else after them. They return 1 at the end, or the first
// other value that `visitor` returns. A component can have a replacement, which takes its place in
// the result. ddplFileVisitComponents then visits only the replacement, and
// ddplFileVisitSrcComponents only the component itself.
int ddplFileVisitComponents(ddplFile* file, ddplVisitor visitor, bool beforeChildren, void* data);
int ddplFileVisitSrcComponents(ddplFile* file, ddplVisitor visitor, bool beforeChildren,
                               void* data);

// These two functions call `visitor` for all components below `component`. They return 1 at the
// end, or the first other value that `visitor` returns. A component can have a replacement, which
// takes its place in the result: ddplComponentVisitDstComponents then visits only the replacement,
// and ddplComponentVisitSrcComponents only the component itself.
int ddplComponentVisitDstComponents(ddplFile* file, ddplComponent* component, ddplVisitor visitor,
                                    bool beforeChildren, void* data);
int ddplComponentVisitSrcComponents(ddplFile* file, ddplComponent* component, ddplVisitor visitor,
                                    bool beforeChildren, void* data);

// ddplComponentVisitDrawings and ddplComponentVisitReferences visit only the component's own
// drawings or references, not those of the components below it. They return 1 at the end, or the
// first other value that `visitor` returns.
int ddplComponentVisitDrawings(ddplFile* file, ddplComponent* component, ddplVisitor visitor,
                               void* data);
int ddplComponentVisitReferences(ddplFile* file, ddplComponent* component, ddplVisitor visitor,
                                 void* data);
