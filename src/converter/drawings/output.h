// Inside this folder: where the host works meanwhile, and the files that a drawing leaves.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "converter/entry/work_folder.h"

struct dfuFile;
struct dtarnFile;
struct dvfSheet;

constexpr int kHostPathSize = 260;  // with the terminator

// Where the host writes the drawing's files.
class dtarnDrawingFolder : public dtarnWorkFolder {
 public:
  ~dtarnDrawingFolder();

  std::string pathOf(const std::string& name) const { return path() + name; }
  std::vector<std::string> files() const;  // names, sorted
  void clear() const;
};

// A file of the drawing in the job's output folder. It belongs to the result once finish() says so:
// the job fails when it can't be written.
class dtarnDrawingOutput {
 public:
  dtarnDrawingOutput(dtarnFile* job, const char* extension, bool isCompressed);
  dtarnDrawingOutput(const dtarnDrawingOutput&) = delete;
  dtarnDrawingOutput& operator=(const dtarnDrawingOutput&) = delete;
  ~dtarnDrawingOutput();

  const std::string& path() const { return path_; }  // its final one

  bool write(const std::string& bytes);
  bool append(const std::string& file);  // all of it

  // Closes it and tells the structure file of it, with these sheets, which count from 0. Other files
  // may hold those before and behind them.
  bool finish(const std::vector<int>& sheets, bool isFirst = true, bool isLast = true);

 private:
  bool open();
  bool fail(int32_t code, const std::string& problem);  // false, with the cause from errno
  bool failToWrite();

  dtarnFile* job_;
  bool isPlot_;  // has error codes of its own
  std::string name_, path_;
  uint32_t flags_;
  dfuFile* stream_ = nullptr;
  bool isGood_ = true;
};

// What the host says of a sheet, which counts from 0. False, reported, when it doesn't know its size.
bool dtarnDrawingSheetFill(const dtarnFile* job, int index, dvfSheet* sheet);
