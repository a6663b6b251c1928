#include "toolkit/streams/message_channel.h"

#include <gtest/gtest.h>

namespace {

// A stream that returns everything that was written to it.
class Loop : public btkIOStreamBuf, public xstreambuf {
 public:
  Loop() : xstreambuf(this) {}
  bool HasInput() override { return true; }

 private:
  int32_t ReadData(char* bytes, int32_t count) override {
    const size_t got = text_.copy(bytes, count);
    text_.erase(0, got);
    return got > 0 ? static_cast<int32_t>(got) : -1;
  }
  int32_t WriteData(const char* bytes, int32_t count) override {
    text_.append(bytes, count);
    return count;
  }
  std::string text_;
};

TEST(MessageChannel, CarriesNumbersAndTexts) {
  Loop loop;
  btkCLStream stream;
  stream.Attach(&loop, btkXDRSerializer::Instance());
  btkcMsgChannel channel(&stream);
  channel.SendId(7);
  channel.WriteInt(-5);
  stream << "first"
         << "";
  channel.Apply(btkFlush);

  int32_t id = 0, number = 0;
  EXPECT_TRUE(channel.ReceiveId(id));
  channel.ReadInt(number);
  const char* first = channel.NextString();
  EXPECT_STREQ(channel.NextString(), "");
  EXPECT_STREQ(first, "first");
  EXPECT_EQ(id * 100 + number, 695);
  EXPECT_EQ(channel.NextString(), nullptr);
  EXPECT_TRUE(channel.HasError());
  EXPECT_FALSE(channel.ReceiveId(id));
}

TEST(MessageChannelDeathTest, AnUnexpectedMessageEndsTheProcess) {
  EXPECT_DEATH(btkcMsgUnexpected(7, "reader.cpp", 12), "Id=7. received at reader.cpp:12");
}

}  // namespace
