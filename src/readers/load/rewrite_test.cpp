// What was written, read and written again is the same file.
#include <gtest/gtest.h>

#include "mesh/dot/walk.h"
#include "readers/load/load.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/test_file.h"
#include "writers/entries/entries.h"

namespace {

struct RewriteTest : testing::Test {
  RewriteTest() {
    dvfWritersInit();
    dvfReadersInit();
    file->outputs.reset();  // files get their names at once
    file->outputDirectory = (file.folder + "/out").c_str();
    file->outputFlags = ~0u & ~DVF_OUTPUT_ASCII_OL;
  }

  dvfAssembly* read(const std::string& path) {
    dvfAssembly* node = file.addNode(file->rootLibrary, "part");
    dvfAssemblySetShapeFileName(node, ("part" + std::to_string(count_++) + ".\?\?\?").c_str());
    EXPECT_EQ(dvfAssemblyReadShapeFile(file.get(), node, path.c_str()), 1);
    return node;
  }

  // Writes the shape and returns the name of the file.
  std::string write(dvfShapeWriter writer, const char* ending, dvfAssembly* node) {
    EXPECT_EQ(writer(file.get(), node), 0);
    return "out/part" + std::to_string(count_ - 1) + ending;
  }

  int count_ = 0;
  dvfTestFile file;
};

// The first file may contain more than the reader keeps.
TEST_F(RewriteTest, GivesTheSameFile) {
  const struct {
    const char* name;
    dvfShapeWriter writer;
    const char* ending;
  } formats[] = {{"ksg", dvfWriters.ksg, ".ksg"}, {"ol4", dvfWriters.olV4, ".ol"}};
  const struct {
    const char* name;
    uint32_t triangles;  // without those of annotations
  } samples[] = {{"/cover.ol", 152}, {"/surfaces.ol", 0}};
  for (const auto& format : formats) {
    for (const auto& [sample, triangles] : samples) {
      SCOPED_TRACE(std::string(format.name) + sample);
      dvfAssembly* node = read(std::string(SHAPES) + sample);
      std::string files[3];
      for (std::string& path : files) {
        path = write(format.writer, format.ending, node);
        node = read(file.folder + "/" + path);
      }
      EXPECT_EQ(dotOctreeCountTriangles(node->shape->octree, 0), triangles);
      EXPECT_TRUE(file.read(files[1]) == file.read(files[2]));
    }
  }
}

}  // namespace
