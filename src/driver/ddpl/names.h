// Inside the library: words of the format, by the numbers that they stand for.
#pragma once

constexpr const char* ddplStateNames[] = {"normal", "suppress", "delete"};

// Bit i of DDPL_ACTION_... belongs to the i-th name.
constexpr const char* ddplActionNames[] = {
    "UPLOAD", "KSTEL", "IGES",         "VRML",        "DWG",       "DXF",        "STEP", "ACIS",
    "Draxon", "CATIA", "CATIA_DIRECT", "CATIAFACETS", "SLA_ASCII", "SLA_BINARY", "VDA",  "TIFF",
};
