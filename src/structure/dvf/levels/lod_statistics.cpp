/*
 * Prints the sizes of the levels of detail as a table with one column for each level of the
 * recipe. The rows are built side by side as strings, one cell per level, and printed at the end.
 * The same code serves the last shape and the totals of all shapes.
 */
#include <string>

#include "foundation/dpg/init.h"
#include "foundation/dpg/message.h"
#include "structure/dvf/file.h"
#include "structure/dvf/levels/lod_generate.h"
#include "structure/dvf/levels/lod_settings.h"

namespace {

template <class Value>
std::string textOf(const char* format, Value value) {
  char text[32];
  snprintf(text, sizeof text, format, value);
  return text;
}

// Returns the text as a table cell that is seven characters wide. If the text is longer, only its
// last seven characters are shown.
std::string cell(const std::string& text) {
  // The eight spaces keep the length at seven or more, so the subtraction can't wrap, even for an
  // empty text.
  const std::string padded = "        " + text;
  return padded.substr(padded.size() - 7) + " |";
}

}  // namespace

void dvfFilePrintLodStatistics(const dvfFile* file, bool totals) {
  const dvfLodSettings& settings = file->lodSettings;
  const auto triangles = [=](const dvfLodLevel& level) {
    return totals ? level.totalTris : level.tris;
  };
  const auto lines = [=](const dvfLodLevel& level) {
    return totals ? level.totalLines : level.lines;
  };
  const auto weight = [&](const dvfLodLevel& level) {
    return dvfLodWeight(triangles(level), lines(level));
  };
  // Level 0 is the 100 percent. If it has 48 triangles and another level 12, the weights are 96
  // and 24, which gives 25.0.
  const float all = weight(settings.levels[0]);

  std::string rows[] = {"Lod number  |",   "\nDistance    |", "\n------------+",
                        "\n# Triangles |", "\n# Lines     |", "\nPercentage  |"};
  for (int32_t i = 0; i < settings.lodNo; i++) {
    const dvfLodLevel& level = settings.levels[i];
    // Columns count from 1 but recipe keys from 0, so column 3 shows lodDist2.
    rows[0] += textOf("     %2d |", i + 1);
    rows[1] += cell(textOf("%g", dpgUnit.unitsPerMetre * level.dist));
    rows[2] += "--------+";
    rows[3] += cell(std::to_string(triangles(level)));
    rows[4] += cell(std::to_string(lines(level)));
    rows[5] += cell(all > 0 ? textOf("%5.1f", weight(level) * 100 / all) : "-");
  }
  for (const std::string& row : rows) dpgPrintString(row.c_str());
  dpgPrint("\n");
}

void dvfFilePrintLodTotals(const dvfFile* file) {
  const dvfLodSettings* settings = &file->lodSettings;
  if (settings->filesGenerated < 2 || !(dpgProcessVerbosity & DPG_VERBOSITY_LOD_STATISTICS)) {
    return;
  }
  dpgPrint("Total lod generation statistics for %d files\n", settings->filesGenerated);
  dvfFilePrintLodStatistics(file, true);
}
