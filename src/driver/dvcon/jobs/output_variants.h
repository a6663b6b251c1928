// Variants: additional outputs for which a job file asks with its "file" elements. Each has a
// format and options, most of them for the program that makes the output.
//
//   if (const dvconOutputVariants* variants = dvconOutputVariantsGet()) {
//     for (const dvconOutputVariant& variant : *variants) {
//       if (dvconOutputVariantFormat(variant) != "PDF") continue;
//       const std::string path = dvconOutputNameCreate(file, variant, "pdf", false);
//
// The files can be collected in one archive, OUTPUT.ksoa.
#pragma once

#include <string>
#include <utility>
#include <vector>

struct dvfFile;

struct dvconOutputVariant {
  std::string key;  // the format in upper case and a number: "PDF_0"
  // What the job file asks for this output: pairs of an option's name in lower case, such as
  // "output_prefix", and its value.
  std::vector<std::pair<std::string, std::string>> options;
};
using dvconOutputVariants = std::vector<dvconOutputVariant>;  // in the order of the job file

// dvconOutputVariantsGet returns the additional outputs of the current job, or null if it has none.
// The functions below set and free them. They are freed at the end of the job.
const dvconOutputVariants* dvconOutputVariantsGet();
void dvconOutputVariantsSet(const dvconOutputVariants& variants);
void dvconOutputVariantsFree();

std::string dvconOutputVariantFormat(const dvconOutputVariant& variant);  // such as "PDF"

// Returns the value of an option of an additional output, or null if it doesn't have this option.
// If the option occurs twice, the last value counts.
const char* dvconOutputVariantOption(const dvconOutputVariant& variant, const char* name);

// Returns the name for the files of an additional output, without extension. It has the form
// PREFIX_OUTPUT_SUFFIX.
std::string dvconOutputVariantBaseName(const dvfFile* file, const dvconOutputVariant& variant);

// Returns the path for a new file of an additional output. If the name is taken, a number is added.
// For an `archive` with files of the format `extension`, the name is NAME_EXTENSION.zip. Returns ""
// after an error if all numbers are taken.
std::string dvconOutputNameCreate(const dvfFile* file, const dvconOutputVariant& variant,
                                  const std::string& extension, bool archive);

// Returns the first of the names BASE, BASE_1, ... BASE_999 that `directory` doesn't contain yet,
// or "" if it contains all.
std::string dvconUniqueNameCreate(const std::string& directory, const std::string& base,
                                  const std::string& extension);

// Moves files of additional outputs into the job's archive. `names` are those of
// dvconOutputNameCreate, without the folder.
// The first call in a job replaces the archive of an earlier job. Returns 0 on success, -1 after an
// error.
int dvconOutputArchiveAdd(const dvfFile* file, const std::vector<std::string>& names);
