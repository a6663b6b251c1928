// Inside the library: words of the format. The index of a word is the number that it stands for.
#pragma once

constexpr const char* ddplStateNames[] = {"normal", "suppress", "delete"};

// The name with index i belongs to bit i of DDPL_ACTION_...
constexpr const char* ddplActionNames[] = {
    "UPLOAD", "KSTEL", "IGES",         "VRML",        "DWG",       "DXF",        "STEP", "ACIS",
    "Draxon", "CATIA", "CATIA_DIRECT", "CATIAFACETS", "SLA_ASCII", "SLA_BINARY", "VDA",  "TIFF",
};
