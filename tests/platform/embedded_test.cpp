// The embedded services that need no other service.
#include <gtest/gtest.h>

#include "engine/system/device.h"
#include "engine/system/files.h"
#include "platform/advertising_id.h"
#include "platform/analytics/analytics.h"
#include "platform/analytics/attribution.h"
#include "platform/crash_reports.h"
#include "platform/service_log.h"
#include "platform/stored_record.h"

namespace Platform {
namespace {

// A file that can't be read counts as empty text, so a check for a part of it fails instead of
// throwing.
std::string Written(const std::string& file) {
  return Engine::Files::Read(Engine::Files::DataFolder() + '/' + file).value_or("");
}
bool Has(const std::string& text, std::string_view part) { return text.find(part) != text.npos; }

TEST(EmbeddedServices, WriteWhatRealServicesWouldSendIntoFiles) {
  ReportCrash("Bundle broken", "it has no end");
  Provided<ICrashReports>::Use(nullptr);  // waits until the report is written
  EXPECT_TRUE(Has(Written("crash_reports.txt"), "Bundle broken\nit has no end\n"));
  // GoogleTest builds the test's name into the class whose TestBody runs here, so a stack trace
  // with function names contains it.
  EXPECT_TRUE(Has(Written("crash_reports.txt"), "WriteWhatRealServicesWouldSendIntoFiles"))
      << "the crash report must include its stack trace";

  Provided<IAttribution>::Get().Start({.appToken = "secret", .production = true});
  EXPECT_TRUE(Has(Written("attribution.txt"), "starts for players"));
  // Means something only after the check above, which shows that the start was written to this
  // file.
  EXPECT_FALSE(Has(Written("attribution.txt"), "secret"));

  auto& analytics = Provided<IAnalytics>::Get();
  analytics.Start({}, "player 7");
  EXPECT_TRUE(analytics.HasStarted());
  analytics.Stop();
  EXPECT_FALSE(analytics.HasStarted());
  EXPECT_TRUE(Has(Written("analytics.txt"), "player 7"));

  const auto id = Provided<IAdvertisingId>::Get().Get();
  EXPECT_EQ(id->size(), 36u);
  // A second call must return the same id, not make a new one.
  EXPECT_EQ(Provided<IAdvertisingId>::Get().Get(), id);
}

// A transaction that isn't committed undoes all changes of the game's own files. But an order that was paid
// must not be forgotten with them.
TEST(EmbeddedServices, KeepTheirRecordsWhenAChangeOfTheGamesFilesIsUndone) {
  struct Order {
    static void Describe(Engine::Description<Order>& d) { d.Fields<&Order::id>(); }
    std::string id;
  };
  {
    // Never committed, so its destructor undoes the changes at the end of this block, after the
    // order declared below it is gone.
    const Engine::Files::Transaction change;
    StoredRecord<Order> order("order.json");
    order->id = "paid";
    EXPECT_TRUE(order.Save());
  }
  // A new StoredRecord has to load the order from its file, so this shows what survived the
  // undoing and not what was left in memory.
  EXPECT_EQ(StoredRecord<Order>("order.json")->id, "paid");
}

TEST(EmbeddedServices, LimitTheSizeOfTheirLogs) {
  const ServiceLog serviceLog("notes.txt");
  // Writes 500,000 characters in all, more than one file may hold. Three entries in
  // notes.txt.before and two in notes.txt would meet both limits below.
  for (int i = 0; i < 5; ++i) serviceLog.Write(std::string(100'000, 'x'));
  EXPECT_LT(Written("notes.txt").size(), 300'000u);
  EXPECT_GT(Written("notes.txt.before").size(), 200'000u);
}

}  // namespace
}  // namespace Platform
