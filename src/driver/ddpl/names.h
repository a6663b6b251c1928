// Inside the library: words in product-link descriptions. The index of a word in its list, counted
// from 0, is the value of the enumeration that the word stands for.
#pragma once

constexpr const char* ddplStateNames[] = {"normal", "suppress", "delete"};

// The words for what a product-link description, an XML file about a product, can ask to be made.
// The word with index i (from 0) stands for the flag 1 << i among DDPL_ACTION_...
constexpr const char* ddplActionNames[] = {
    "UPLOAD", "KSTEL", "IGES",         "VRML",        "DWG",       "DXF",        "STEP", "ACIS",
    "Draxon", "CATIA", "CATIA_DIRECT", "CATIAFACETS", "SLA_ASCII", "SLA_BINARY", "VDA",  "TIFF",
};
