/*
 * Feeds short schema texts to the reader and compares what comes out: the errors of faulty
 * schemas, and the comments that end up at the file, its types and their attributes. Both tests
 * call read() first and then check(), since a type may be used above the line that declares it.
 * The name "x" given to read() comes back as "x.nds" in each error.
 */
#include "neutral/schema/ndgen/schema.h"

#include <gtest/gtest.h>

namespace {

TEST(ndgen, AMistakeIsOneLineWithItsPlace) {
  const struct {
    const char *text, *error;
  } cases[] = {
      {"struct A", "x.nds:1: a module comes first"},
      {"module m\nclass A", "x.nds:2: unknown word \"class\""},
      {"module m\n    Id int", "x.nds:2: \"Id\" stands outside a type"},
      {"module m\nstruct A B", "x.nds:2: unknown mark \"B\""},
      {"module m\nstruct A :", "x.nds:2: \":\" needs something behind it"},
      {"module m\nstruct A : B", "x.nds:2: unknown type \"B\""},
      {"module m\nstruct A : A", "x.nds:2: \"A\" is its own base"},
      {"module m\nstruct A : B\nsequence B of int",
       "x.nds:2: \"B\" is no struct and can't be a base"},
      {"module m\nstruct A\n\nstruct A", "x.nds:4: \"A\" is there already: x.nds:2"},
      {"module m\nsequence A", "x.nds:2: sequence needs \"of TYPE\""},
      {"module m\nsequence A of B", "x.nds:2: unknown type \"B\""},
      {"module m\nstruct A\n    Id", "x.nds:3: an attribute needs a name and a type"},
      {"module m\nstruct A\n    Id integer", "x.nds:3: unknown type \"integer\""},
      {"module m\nstruct A\n    Id int optinal", "x.nds:3: unknown mark \"optinal\""},
      {"module m\nstruct A\n    Id int lazy", "x.nds:3: only an object can be lazy"},
      {"module m\nstruct A\n    Label string else Name\n    Name string",
       "x.nds:3: \"Name\" must stand above"},
      {"module m\nstruct A\n    Id int\nstruct B : A\n    Id int",
       "x.nds:5: \"Id\" is there twice"},
      {"module m\nstruct A\n    Id int key\nstruct B : A\n    Name string key",
       "x.nds:5: the keys stand in \"A\" already"},
      {"module m\nstruct A\n    Id int\n    fields Id Name", "x.nds:2: unknown field \"Name\""},
      {"module m\nstruct A\n    Id int\n    short Name", "x.nds:2: unknown field \"Name\""},
      {"module m\nstruct A\n    Id int derived\n    fields Id", "x.nds:2: unknown field \"Id\""},
      {"module m\nunion A\n    Id int", "x.nds:3: a variant begins with its label"},
      {"module m\nunion A\n    1 A int\n    1 B int", "x.nds:4: the label 1 is there twice"},
      {"module m\nstruct A\n    op bool f",
       "x.nds:3: op needs a result, a name and parameters in brackets"},
      {"module m\nstruct A\n    op bool f(B b)", "x.nds:3: unknown type \"B\""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    // The errors are a member of the schema, so each case gets its own object.
    Schema schema;
    schema.read("x", c.text);
    schema.check();
    // The whole list is compared: one mistake must give exactly one error, without others that
    // follow from it.
    EXPECT_EQ(schema.errors, std::vector<std::string>{c.error});
  }
}

TEST(ndgen, CommentsBelongToTheLineBelowOrBefore) {
  Schema schema;
  schema.read("x",
              "// The file.\n"
              "\n"
              "module m\n"
              "// A type\n"
              "// of two lines.\n"
              "struct A // with more\n"
              "    Id int // the id\n"
              "    // above\n"
              "    Name string\n"
              "    Type int\n");
  schema.check();
  // Stops on an error, because the next lines dereference the result of find() and index the
  // attributes.
  ASSERT_TRUE(schema.errors.empty());
  EXPECT_EQ(schema.files[0].comment, " The file.\n");
  const Type& type = *schema.find("A");
  EXPECT_EQ(type.comment, " A type\n of two lines.\n with more\n");
  EXPECT_EQ(type.attributes[0].comment, " the id\n");
  // This comment stands directly below Id, and still belongs to Name, the attribute after it.
  EXPECT_EQ(type.attributes[1].comment, " above\n");
  EXPECT_EQ(type.attributes[2].comment, "");
}

}  // namespace
