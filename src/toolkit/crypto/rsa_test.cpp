/*
 * Tests the RSA functions with a fixed key pair of 1,024 bits, whose blocks are 128 bytes long.
 * The fixture makes both keys anew for each test and skips the test if the crypto library can't be
 * bound. The tests cover the way there and back, a block written by another program, the limits of
 * size and form, and which library file is chosen. The last of these needs a process of its own
 * and gets its answer from the output of a disabled test.
 */
#include "toolkit/crypto/rsa.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <string>

#include "platform/plat/test_folder.h"
#include "toolkit/codecs/base64.h"
#include "toolkit/crypto/library.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/runtime/system_calls.h"
#include "toolkit/test_child.h"

namespace {

// A key that is used only in these tests.
constexpr char kPublicKey[] =
    "1619964163285230287384188420837352818805108772648957291827596605047495535956240861913100"
    "7379800209747303167889828935930217847683587667689671898501941685910034797734423004970448"
    "2399276185535402212645771246244054795845721095839121251801398843097651903658776399062271"
    "015622104232127430222841664371728165688587701"
    ":65537";
constexpr const char* kNumbers[] = {
    "5rDIKzH2q4WR8PtOZY/kLX++PpOUByRPt6BoSIAI18+2FTGbMQ2ARyv1cnkOJlmtGzTbtJrXSAGrBjyyJbOYybFa"
    "TrYFum9bUxcmJ1OiQs46+c4ArBc6WyKVnLs+OBADY0uMbANtS1agJUwrK7vDIi5GtQhTw3swFwqP86ngNbU=",
    "AQAB",
    "iWn4cjJ62sTfoAoyMrE5nBihvCiwXmi0y47TT4xkuBjUP1+jL9748Gww8pVFZna4dKJR1Qz++7dypm51N5v5f9mM"
    "sCFnnkFMnwdaU+XRKcHfyaAYX28wRRNyGWgUH9fkfhAlHnUmQxICxxW00m+qhHu65On8OFg+ls+JslfVwWk=",
    "9O616TvPMdQqa5zZs3oiSQ5e6x/bRyu5a+dvLjSLcKazsWnx7S/w2jBC1PBZAdtHUHhCh2ODUciYF46F+fUa4w==",
    "8R1Te/x7KbslcZ9ybTJEnsPyfCUjE1da4QkWpnVkTc7h2zFLGwxdq90Jgdc8ne/1lLffFJxZXdVoy+RdjutYhw==",
    "e8PTsBNE00z+Unpjl0lz4a6dT/o8922kuF2t1I9Alp/l1RRP5yZ+cgJJAwigMUv4cTUTiQ5D4SOXlu+xy2iLOQ==",
    "CUz4S3AR0CpH53ofD9dAjl9Am0lTcQuNleCj3wfoNpgkXjAolYKEmnyMQVXsIKuA7ZuqH0FosRXqVPMaKMkrQQ==",
    "vCzhWARJPRqpHB0Ptzp5SautgcWgWn+cy0L7SRWdlYXM2KeR2ikEIb5CEF5T147jT+qLGQvdM3iBMrtxVFGgFA=="};

// The numbers are in the order of btkRsaNumbers: modulus, public and private exponent, two primes,
// their two exponents and the coefficient. The struct holds only views, so `bytes` has to live
// until the key is made.
rsa_st* privateKey() {
  std::string bytes[8];
  for (size_t i = 0; i < 8; i++) bytes[i] = btk_base64_bytes(kNumbers[i]).value();
  return btk_rsa_private_key(
      {bytes[0], bytes[1], bytes[2], {bytes[3], bytes[4]}, {bytes[5], bytes[6]}, bytes[7]});
}

class Rsa : public testing::Test {
 protected:
  void SetUp() override {
    // The keys can't be made without the library. After a skip the test body doesn't run but
    // TearDown does, which is why the keys start as null and are checked there.
    if (!crypto_rsa_bind()) GTEST_SKIP() << "OpenSSL's crypto library isn't installed";
    ownKey = privateKey();
    theirKey = btk_rsa_public_key(kPublicKey);
    ASSERT_TRUE(ownKey && theirKey);
  }
  void TearDown() override {
    if (ownKey) btk_rsa_free(ownKey);
    if (theirKey) btk_rsa_free(theirKey);
  }
  rsa_st* ownKey = nullptr;
  rsa_st* theirKey = nullptr;
};

TEST_F(Rsa, TextsComeBack) {
  const std::string text(200, 'x');
  uint8_t* block;
  int32_t length;
  ASSERT_TRUE(btk_rsa_encrypt(text.c_str(), theirKey, &block, &length));
  // The 200 characters are split into 86, 86 and 28, and each part becomes a block of 128 bytes.
  EXPECT_EQ(length, 3 * 128);
  char* decrypted;
  ASSERT_TRUE(btk_rsa_decrypt(block, length, ownKey, &decrypted));
  EXPECT_EQ(decrypted, text);
  freemem(decrypted);

  // 130 isn't a multiple of 128, so this fails before anything is decrypted. The pointer from the
  // first call, already freed, is replaced by null.
  EXPECT_FALSE(btk_rsa_decrypt(block, 130, ownKey, &decrypted));
  EXPECT_EQ(decrypted, nullptr);
  // One changed bit spoils the padding of the first block. The call then fails as a whole,
  // although the other two blocks are intact.
  block[0] ^= 1;
  EXPECT_FALSE(btk_rsa_decrypt(block, length, ownKey, &decrypted));
  freemem(block);
}

// This block was written by: openssl pkeyutl -encrypt -pkeyopt rsa_padding_mode:oaep
TEST_F(Rsa, ReadsWhatOpensslWrote) {
  const std::string block =
      btk_base64_bytes(
          "08Okww9SV1aktXKWO89T7Y7KVbX9+49ha98gt2im+FH0XaAwKs7YP24piMTMqENMnRBbUy6GTOBrCfMO"
          "NaMw5q28RegsEeS2uPzlRtuokAPZPjchi6QbUC8cHnSoki8esIGilb2w+LmyH2CfxvNo9aMBkM0/qWmv"
          "XJo0Ga+3NBo=")
          .value();
  char* text;
  ASSERT_TRUE(btk_rsa_decrypt(reinterpret_cast<const uint8_t*>(block.data()),
                              static_cast<int32_t>(block.size()), ownKey, &text));
  EXPECT_STREQ(text, "Gr\u00FC\u00DFe von anderswo");
  freemem(text);
}

TEST_F(Rsa, RefusesWhatDoesNotFit) {
  uint8_t* block;
  int32_t length;
  // The longest text that fits: 16 blocks of 86 characters become 16 * 128 = 2,048 bytes. One
  // character more would need a 17th block.
  EXPECT_TRUE(btk_rsa_encrypt(std::string(16 * 86, 'x').c_str(), theirKey, &block, &length));
  EXPECT_EQ(length, 2048);
  freemem(block);
  for (const size_t size : {size_t{0}, size_t{16 * 86 + 1}}) {
    EXPECT_FALSE(btk_rsa_encrypt(std::string(size, 'x').c_str(), theirKey, &block, &length));
    EXPECT_EQ(block, nullptr);
    EXPECT_EQ(length, -1);
  }
  // In turn: no colon, a character that isn't a digit, no modulus, no exponent, and a sign.
  for (const char* text : {"12", "12x:3", ":3", "12:", "-12:3"}) {
    EXPECT_EQ(btk_rsa_public_key(text), nullptr) << text;
  }
  EXPECT_EQ(btk_rsa_private_key({"1", "1", "", {}, {}, ""}), nullptr);
}

// Not a test of its own: gtest passes over disabled names in a normal run. The next test runs it
// in a child process and reads the path from its output.
TEST(CryptoLibrary, DISABLED_name) {
  char path[1024] = "";
  GetModuleFileName_AW(crypto_lib_load(), path, sizeof(path));
  printf("%s", path);
}
// A process keeps the library it has loaded, so the choice can only be seen in a new one with its
// own environment. The fixture ensures that a library is loaded here, whose file dladdr finds
// through one of its functions. A copy of that file plays the library of the installation.
TEST_F(Rsa, LibraryOfTheInstallationComesFirst) {
  Dl_info info;
  ASSERT_NE(dladdr(crypto_rsa_func("new"), &info), 0);
  const TestFolder folder;
  std::filesystem::create_directories(folder.path + "x64_windows/lib");
  std::filesystem::copy(info.dli_fname, folder.path + "x64_windows/lib/cryptomt.so");
  const std::string output =
      runChild("CryptoLibrary.DISABLED_name",
               {"ZEM_DIRECTORY=" + folder.path, "ZEM_MACHINE_TYPE=x64_windows"})
          .output;
  EXPECT_TRUE(output.ends_with("\\x64_windows\\lib\\cryptomt.so")) << output;
}

}  // namespace
