#include "toolkit/network/host_info.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "platform/plat/env.h"
#include "platform/plat/test_folder.h"
#include "toolkit/runtime/table.h"
#include "toolkit/test_child.h"

namespace {

std::string joined(const btkXArray<btkString>& texts) {
  std::string result;
  for (const btkString& text : texts) result += std::string(text.c_str()) + ";";
  return result;
}

TEST(HostInfo, SplitsNetworkPaths) {
  const struct {
    const char* text;
    const char* host;  // null: the text is refused
    int port;
    const char* path;
  } cases[] = {
      {"//server:8080/data", "server", 8080, "/data"},
      {"//server", "server", -1, "/"},
      {"///server/x", "server", -1, "/x"},
      {"/tmp/x", "localhost", -1, "/tmp/x"},
      {"tmp/x", nullptr, 0, ""},
      {"//server:x/", nullptr, 0, ""},
      {"", nullptr, 0, ""},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.text);
    btkString host, path;
    int port = 0;
    EXPECT_EQ(btk_split_net_path(each.text, &host, &port, &path), each.host != nullptr);
    EXPECT_STREQ(host, each.host ? each.host : "");
    EXPECT_EQ(port, each.port);
    EXPECT_STREQ(path, each.path);
  }
  btkString place = "/projects/wheel/spoke.prt", path;
  int port = 0;
  EXPECT_TRUE(btk_split_net_path(place, &place, &port, &path)) << "in place";
  EXPECT_STREQ(path, "/projects/wheel/spoke.prt");
  btkString first, rest;
  EXPECT_TRUE(btk_split_host_rest("a:b:c", &first, &rest));
  EXPECT_STREQ(first, "a");
  EXPECT_STREQ(rest, "b:c");
  EXPECT_FALSE(btk_split_host_rest("a:", &first, &rest));
}

TEST(HostInfo, KnowsSystemsByAge) {
  const struct {
    uint32_t major, minor;
    int plain, server;
  } cases[] = {
      {2, 0, 0, 0}, {4, 0, 1, 1},   {5, 0, 2, 2},    {5, 1, 3, 3},  {5, 2, 4, 4},
      {5, 3, 3, 3}, {6, 0, 5, 7},   {6, 1, 6, 7},    {6, 2, 8, 10}, {6, 3, 9, 10},
      {6, 4, 3, 3}, {7, 0, 11, 11}, {10, 0, 11, 12},
  };
  for (const auto& each : cases) {
    EXPECT_EQ(btk_os_version_class_of(each.major, each.minor, false), each.plain);
    EXPECT_EQ(btk_os_version_class_of(each.major, each.minor, true), each.server);
  }
  int current = -1;
  EXPECT_TRUE(btk_os_version_class(&current));
  EXPECT_EQ(current, 11);
}

TEST(HostInfo, ReadsTheResolver) {
  btkString domain;
  btkXArray<btkString> servers;
  EXPECT_TRUE(
      btk_dns_read_resolver("# nameserver 9.9.9.9\nnameserver 10.0.0.1\n"
                            "search .example.org. other.org\nnameserver\t::1\nnameserver\n",
                            &domain, &servers));
  EXPECT_STREQ(domain, "example.org");
  EXPECT_EQ(joined(servers), "10.0.0.1;::1;");
  domain = "";
  EXPECT_FALSE(btk_dns_read_resolver("nameserver 10.0.0.1", &domain, &servers));
}

class HostSettings : public testing::Test {
 protected:
  HostSettings() { plat::PutEnv(("BTK_REGISTRY=" + folder_.path + "registry").c_str()); }
  ~HostSettings() override { plat::PutEnv("BTK_REGISTRY="); }

  static void set(const std::string& key, const char* name, std::string_view text) {
    const std::string path = "SYSTEM\\CurrentControlSet\\Services\\Tcpip\\" + key;
    win::RegistryKey opened;
    ASSERT_EQ(btk_RegCreateKeyExA(win::LOCAL_MACHINE, path.c_str(), 0, &opened), 0u);
    const auto type = text.ends_with('\0') ? win::REGISTRY_TEXTS : win::REGISTRY_TEXT;
    EXPECT_EQ(btk_RegSetValueExA(opened, name, type, text.data(), text.size()), 0u);
    btk_RegCloseKey(opened);
  }

  TestFolder folder_;
  btkString domain_;
  btkXArray<btkString> servers_;
};

TEST_F(HostSettings, NameServersAreWordsOfTheirText) {
  set("Parameters", "Domain", ".example.org");
  set("Parameters", "NameServer", "10.0.0.1, 10.0.0.2 10.0.0.3");
  EXPECT_TRUE(btk_dns_config(&domain_, &servers_));
  EXPECT_STREQ(domain_, "example.org");
  EXPECT_EQ(joined(servers_), "10.0.0.1;10.0.0.2;10.0.0.3;");
}

TEST_F(HostSettings, ADeviceCompletesWhatHoldsForAll) {
  set("Parameters", "DhcpDomain", "example.org");
  EXPECT_FALSE(btk_dns_config(&domain_, &servers_));
  EXPECT_STREQ(domain_, "example.org");
  set("Linkage", "Bind", std::string_view("\\Device\\{A}\0\\Device\\{B}\0\0", 25));
  set("Parameters\\Interfaces\\{B}", "DhcpNameServer", "10.0.0.4");
  EXPECT_TRUE(btk_dns_config(&domain_, &servers_));
  EXPECT_STREQ(domain_, "example.org");
  EXPECT_EQ(joined(servers_), "10.0.0.4;");
}

TEST(HostInfo, CopiesIntoRooms) {
  char text[64];
  EXPECT_EQ(btk_get_date(text, 11), 1);
  EXPECT_EQ(strlen(text), 10u);
  EXPECT_EQ(text[4], '/');
  EXPECT_EQ(btk_get_date(text, sizeof(text)), 1);
  EXPECT_EQ(strlen(text), 20u);
  EXPECT_EQ(btk_get_date(nullptr, 5), 0);
  text[0] = 'x';
  EXPECT_EQ(btk_get_date(text, 0), 0);
  EXPECT_EQ(btk_get_full_host_name(text, 1), 0);
  EXPECT_EQ(text[0], 'x');

  EXPECT_EQ(btk_get_temp_dir(text, sizeof(text)), 1);
  EXPECT_EQ(btk_access(text, 0), 0) << text;

  btkString host, domain;
  if (!btk_host_name(&host)) GTEST_SKIP() << "the network doesn't know this machine";
  const bool hasDomain = btk_domain_name(&domain);
  EXPECT_EQ(btk_get_full_host_name(text, sizeof(text)), hasDomain);
  EXPECT_EQ(std::string(text), std::string(host) + "." + domain.c_str());
}

TEST(HostInfo, TheNetworksNameFitsOrIsLeftAlone) {
  char name[256] = "";
  const btkHostNameStatus status = btk_host_name_canonical(name, sizeof(name));
  EXPECT_EQ(status == BTK_HOST_NAME_OK, *name != 0);
  if (status != BTK_HOST_NAME_OK) GTEST_SKIP() << "The network doesn't know this machine";
  char small[2] = ".";
  EXPECT_EQ(btk_host_name_canonical(small, 1), BTK_HOST_NAME_TOO_LONG);
  EXPECT_STREQ(small, ".");
}

TEST(HostInfo, DISABLED_tellsTheMachine) {
  btkString type;
  btk_machine_type(&type);
  printf("%s", type.c_str());
}

TEST(HostInfo, TheEnvironmentNamesTheMachine) {
  const std::string test = "HostInfo.DISABLED_tellsTheMachine";
  EXPECT_EQ(runChild(test, {"ALT_ZMT=a", "ZEM_MACHINE_TYPE=b"}).output, "a");
  EXPECT_EQ(runChild(test, {"ALT_ZMT=", "ZEM_MACHINE_TYPE=b"}).output, "b");
  EXPECT_EQ(runChild(test, {"ALT_ZMT=", "ZEM_MACHINE_TYPE="}).output, "x64_windows");
}

TEST(HostInfo, DISABLED_findsFiles) {
  btkString path;
  const int result = btk_find_installed_file("a.txt", &path);
  printf("%d %s", result, path.c_str());
}

TEST(HostInfo, FindsInstalledFilesInTheirOrder) {
  const TestFolder folder;
  for (const char* place : {"install/m/obj", "tests", "projects/p/m/obj"}) {
    std::filesystem::create_directories(folder.path + place);
  }
  const std::string test = "HostInfo.DISABLED_findsFiles";
  const std::vector<std::string> environment = {
      "ALT_ZMT=",           "ZEM_DIRECTORY=" + folder.path + "install",
      "ZEM_MACHINE_TYPE=m", "Z_PROJECT_PATH=" + folder.path + "projects",
      "Z_CURR_PROJ=p",      "Z_REGRES_BIN=" + folder.path + "tests"};
  EXPECT_EQ(runChild(test, environment).output, "1 ");
  for (const char* place : {"install", "tests", "projects"}) {
    const std::string inside = strcmp(place, "tests") == 0     ? "tests/a.txt"
                               : strcmp(place, "install") == 0 ? "install/m/obj/a.txt"
                                                               : "projects/p/m/obj/a.txt";
    std::ofstream(folder.path + inside) << "x";
    const std::string found = runChild(test, environment).output;
    EXPECT_TRUE(found.starts_with("0 ") && found.find(place) != found.npos) << found;
  }
}

TEST(HostInfo, NamesFilesInTheNetwork) {
  btkString url;
  EXPECT_FALSE(btk_fs_entry_url(btkFSEntry("dir\\file"), &url, false, 0));
  btkString address;
  if (!btk_host_address(&address)) GTEST_SKIP() << "the network doesn't know this machine";
  EXPECT_TRUE(btk_fs_entry_url(btkFSEntry("C:\\dir\\file"), &url, true, 0));
  EXPECT_TRUE(url.view().starts_with("bnfs://"));
  EXPECT_TRUE(url.view().ends_with("/C [no label]//dir/file/")) << url.c_str();
}

}  // namespace
