// Internal to this folder: the folder in which the host writes files, and the output files of a
// drawing.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "converter/entry/work_folder.h"

struct dfuFile;
struct dtarnFile;
struct dvfSheet;

constexpr int kHostPathSize = 260;  // with the terminating zero

// A temporary folder, in which the host writes files of the drawing.
class dtarnDrawingFolder : public dtarnWorkFolder {
 public:
  ~dtarnDrawingFolder();

  std::string pathOf(const std::string& name) const { return path() + name; }
  std::vector<std::string> files() const;  // names, sorted
  void clear() const;
};

// An output file of the drawing, in the job's output folder. The file is kept only if finish()
// succeeds. The job fails when the file can't be written.
class dtarnDrawingOutput {
 public:
  dtarnDrawingOutput(dtarnFile* job, const char* extension, bool isCompressed);
  dtarnDrawingOutput(const dtarnDrawingOutput&) = delete;
  dtarnDrawingOutput& operator=(const dtarnDrawingOutput&) = delete;
  ~dtarnDrawingOutput();

  const std::string& path() const { return path_; }  // final path of the file

  bool write(const std::string& bytes);
  bool append(const std::string& file);  // adds the content of another file

  // Closes the file and lists it in the structure file. `sheets` are the indices of the sheets that
  // the file contains, counted from 0. `isFirst` and `isLast` tell whether it contains the first
  // and the last sheet of the drawing. Returns false if the file couldn't be written.
  bool finish(const std::vector<int>& sheets, bool isFirst = true, bool isLast = true);

 private:
  bool open();
  bool fail(int32_t code, const std::string& problem);  // reports errno, returns false
  bool failToWrite();

  dtarnFile* job_;
  bool isPlot_;  // plots have their own error codes
  std::string name_, path_;
  uint32_t flags_;
  dfuFile* stream_ = nullptr;
  bool isGood_ = true;
};

// Describes a sheet of the drawing in `sheet`. `index` counts the sheets from 0. Returns false
// after an error when the host can't tell the size of the sheet.
bool dtarnDrawingSheetFill(const dtarnFile* job, int index, dvfSheet* sheet);
