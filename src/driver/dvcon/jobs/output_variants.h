// Further outputs that a job file asks for beside the structure file: its "file" entries. Each
// names a format and has options, most of them for the program that makes it.
//
//   if (const dvconOutputVariants* variants = dvconOutputVariantsGet()) {
//     for (const dvconOutputVariant& variant : *variants) {
//       if (dvconOutputVariantFormat(variant) != "PDF") continue;
//       const std::string path = dvconOutputNameCreate(file, variant, "pdf", false);
//
// What was made may be collected in one archive, OUTPUT.ksoa.
#pragma once

#include <string>
#include <utility>
#include <vector>

struct dvfFile;

struct dvconOutputVariant {
  std::string key;  // the format in upper case and a number: "PDF_0"
  // Names, in lower case, and values: "output_prefix" ...
  std::vector<std::pair<std::string, std::string>> options;
};
using dvconOutputVariants = std::vector<dvconOutputVariant>;  // in the order of the job file

// Those of the job at work, gone when it is complete. Null without any.
const dvconOutputVariants* dvconOutputVariantsGet();
void dvconOutputVariantsSet(const dvconOutputVariants& variants);
void dvconOutputVariantsFree();

std::string dvconOutputVariantFormat(const dvconOutputVariant& variant);  // "PDF"

// Null without it. The last one counts.
const char* dvconOutputVariantOption(const dvconOutputVariant& variant, const char* name);

// PREFIX_OUTPUT_SUFFIX
std::string dvconOutputVariantBaseName(const dvfFile* file, const dvconOutputVariant& variant);

// The full name for a file of the variant, numbered while there is one already; "" when all numbers
// are taken (reported). For an `archive` of files of the format `extension` it is
// NAME_EXTENSION.zip.
std::string dvconOutputNameCreate(const dvfFile* file, const dvconOutputVariant& variant,
                                  const std::string& extension, bool archive);

// BASE, BASE_1, ... BASE_999: the first name that `directory` doesn't have yet; "" for none.
std::string dvconUniqueNameCreate(const std::string& directory, const std::string& base,
                                  const std::string& extension);

// Moves files of the output folder, given by their names there, into the job's archive. The first
// call in a job replaces that of an earlier one. 0 or -1 (reported).
int dvconOutputArchiveAdd(const dvfFile* file, const std::vector<std::string>& names);
