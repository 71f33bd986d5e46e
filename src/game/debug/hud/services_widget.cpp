/*
 * Fills a debug panel with buttons that change how the embedded platform services behave while the
 * game runs. Initialize adds the buttons group by group, and each tap then acts directly on a
 * service, the device or the app. The widget keeps no state of its own about them: labels such as
 * "on" or "slow" are worked out from the services' current settings. The lambdas outlive the
 * methods that create them, so they copy the values they need.
 */
#include "game/debug/hud/services_widget.h"

#include "engine/app/app.h"
#include "engine/base/log.h"
#include "engine/system/device.h"
#include "engine/system/post.h"
#include "platform/ads/embedded_ads.h"
#include "platform/analytics/experiment_server.h"
#include "platform/chat/embedded_support_chat.h"
#include "platform/faults.h"
#include "platform/notifications/embedded_notifications.h"
#include "platform/store/embedded_store.h"

namespace Quillmoor::Log::Widget {

ENGINE_REGISTER(ServicesWidget);

namespace {
constexpr int callsToFail = 3;
constexpr double slowAnswerSeconds = 3, hourSeconds = 3600;

// Takes a plain function pointer, so only lambdas without captures can be passed. Code that needs
// a local value, such as the delay below, has to loop itself.
void ForAllServices(void (*change)(Platform::Faults&)) {
  for (const Platform::Service service : Platform::allServices) change(Platform::Faults::Of(service));
}

bool NetworkIsOn() { return Engine::Device::Network() != Engine::Reachability::None; }
// Reads the backend's delay on behalf of all services. This holds as long as their delays are
// changed together, as the "Answers" button does.
bool AnswersAreSlow() { return Platform::Faults::Of(Platform::Service::Backend).Delay() > 0; }

/// Each call forces the next variant, starting with the control group. After the last variant, a call forces
/// nothing.
void ForceNextVariant(const Platform::ExperimentTable::Experiment& experiment) {
  using Platform::ExperimentServer;
  std::vector<std::string> choices = {/*nothing*/ "", std::string(ExperimentServer::control)};
  for (const auto& variant : experiment.variants) choices.push_back(variant.name);
  const auto current = std::ranges::find(choices, ExperimentServer::ForcedVariant(experiment.name));
  // With variants A and B there are four choices. B has index 3, and (3 + 1) % 4 = 0 forces
  // nothing again. A forced name that isn't in the list gives index 4, and 5 % 4 = 1 continues
  // with the control group.
  const auto next = std::size_t(current - choices.begin() + 1) % choices.size();
  ExperimentServer::ForceVariant(experiment.name, choices[next]);
}
}  // namespace

// `buttons` must be set before this runs, as the methods use it without a check.
void ServicesWidget::Initialize() {
  AddNetworkButtons();
  AddAwayButtons();
  AddOutcomeButtons();
  AddSupportButtons();
  AddExperimentButtons();
}

void ServicesWidget::AddNetworkButtons() {
  using Engine::Reachability, Platform::Faults;
  // Switching on always gives WiFi, whatever the connection was before.
  buttons->Add(
      "Network", [] { Engine::Device::SetNetwork(NetworkIsOn() ? Reachability::None : Reachability::WiFi); },
      [] { return NetworkIsOn() ? "on" : "off"; });
  buttons->Add(
      "Answers",
      [] {
        // Decided once before the loop, because the loop changes the backend's delay, which
        // AnswersAreSlow reads.
        const double delay = AnswersAreSlow() ? 0 : slowAnswerSeconds;
        for (const Platform::Service service : Platform::allServices) Faults::Of(service).SetDelay(delay);
      },
      [] { return AnswersAreSlow() ? "slow" : "at once"; });
  // The count is kept per service, so three calls fail in each of them.
  buttons->Add("Fail next calls",
               [] { ForAllServices([](Faults& faults) { faults.FailNext(callsToFail); }); });
  buttons->Add("Lose next answer", [] { ForAllServices([](Faults& faults) { faults.LoseNextAnswers(1); }); });
  buttons->Add("Clear faults", &Faults::Clear);
}

// These buttons simulate that the game was in the background for a while. The game can't be paused while it
// handles a tap, so Engine::Post calls Away() later.
void ServicesWidget::AddAwayButtons() {
  // The first entry fixes the pair type for the others. Hours become seconds here, so a day is 24
  // * 3600 = 86400.
  for (const auto& [title, hours] :
       {std::pair{"Away an hour", 1}, {"Away a day", 24}, {"Away a week", 7 * 24}})
    buttons->Add(title, [seconds = hours * hourSeconds] {
      Engine::Post([seconds] { Engine::App::SimulateBackground(seconds); });
    });
}

/// These buttons decide how the next ad or purchase ends.
void ServicesWidget::AddOutcomeButtons() {
  using Platform::AdResult;
  using Outcome = Platform::EmbeddedStore::Outcome;
  // A second tap before the next ad replaces the earlier choice.
  for (const auto& [title, result] : {std::pair{"Next ad finishes", AdResult::Finished},
                                      {"Next ad is skipped", AdResult::Skipped},
                                      {"Next ad fails", AdResult::Failed}})
    buttons->Add(title, [next = result] { Platform::EmbeddedAds::Instance().nextOutcome = next; });
  for (const auto& [title, outcome] : {std::pair{"Next order is paid", Outcome::Paid},
                                       {"Next order is cancelled", Outcome::Cancelled},
                                       {"Next order is declined", Outcome::Declined},
                                       {"Next order hangs", Outcome::NoAnswer}})
    buttons->Add(title, [next = outcome] { Platform::EmbeddedStore::SetNextOutcome(next); });
}

void ServicesWidget::AddSupportButtons() {
  using Platform::EmbeddedSupportChat;
  // The chat is looked up at the tap, not when the button is added. Without a current chat, the
  // tap does nothing.
  buttons->Add("Support replies", [] {
    if (auto* chat = EmbeddedSupportChat::Current()) chat->Reply("A reply from the debug menu.");
  });
  buttons->Add("Support resolves", [] {
    if (auto* chat = EmbeddedSupportChat::Current()) chat->Resolve();
  });
  buttons->Add("Log notifications", [] {
    auto* notifications = Platform::EmbeddedNotifications::Current();
    if (!notifications) return;
    for (const auto& fired : notifications->Fired()) Engine::Log::Info("fired: " + fired.text);
    for (const auto& planned : notifications->Scheduled()) Engine::Log::Info("scheduled: " + planned.text);
  });
}

/// Adds a button for each experiment. A tap forces the next variant, and the label shows which one is forced.
void ServicesWidget::AddExperimentButtons() {
  // Loaded once, so the buttons match the experiments known at this moment. Without a table, no
  // experiment buttons appear.
  const auto table = Platform::ExperimentTable::Load();
  if (!table) return;
  for (const auto& experiment : table->experiments)
    buttons->Add(
        experiment.name, [experiment] { ForceNextVariant(experiment); },
        [name = experiment.name] {
          const std::string forced = Platform::ExperimentServer::ForcedVariant(name);
          return forced.empty() ? "not forced" : forced;
        });
}

}  // namespace Quillmoor::Log::Widget
