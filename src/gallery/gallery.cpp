/*
 * Keeps one page on screen as an object under the gallery's own. Started fills the list of pages
 * and then, depending on the options, runs through all of them, shows the first or opens one by
 * name. These paths and the arrow keys all end in Show, which alone replaces the page object and
 * sets `current`. An empty list or an unknown name quits with 1.
 */
#include "gallery/gallery.h"

#include <filesystem>

#include "engine/app/app.h"
#include "engine/assets/bundle.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/base/state.h"
#include "engine/input/input.h"
#include "engine/render/bitmap.h"
#include "engine/render/graphics.h"
#include "engine/scene/template.h"
#include "engine/system/files.h"
#include "engine/text/terms.h"

namespace Gallery {

using namespace Engine;

ENGINE_REGISTER(Gallery);

namespace {
constexpr std::string_view pagesFolder = "pages/";
constexpr float secondsPerPage = 1.5f;  // enough for opening animations to end

// This form of std::equal also compares the lengths, so a mere prefix doesn't match. The
// characters are taken as unsigned because std::tolower is undefined for negative values.
bool EqualIgnoringCase(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](unsigned char x, unsigned char y) { return std::tolower(x) == std::tolower(y); });
}
}  // namespace

Options& Options::Current() { return State::Get<Options>(); }

void Gallery::Describe(Description<Gallery>& d) {
  d.Base<Behaviour>().Fields<&Gallery::frame, &Gallery::title>().Operations<&Gallery::Turn>();
}

std::vector<std::string> Gallery::PageNames() {
  std::vector<std::string> pages;
  for (const auto& bundle : Assets::Bundles())
    for (const BundleEntry& entry : bundle->File().Entries())
      if (entry.kind == AssetKind::Text && entry.path.starts_with(pagesFolder) && entry.Extension() == "tree")
        pages.emplace_back(entry.path.substr(pagesFolder.size()));
  // Entries come bundle by bundle, so sorting gives the pages an order that doesn't depend on that
  // of the bundles.
  std::ranges::sort(pages);
  return pages;
}

void Gallery::Started() {
  pages = PageNames();
  const Options& options = Options::Current();
  if (pages.empty()) {
    Log::Error("the gallery has no pages");
    App::Quit(1);
  } else if (options.showsAll) {
    StartRoutine(ShowAll());
  } else if (options.page.empty()) {
    Show(0);
  } else if (!Open(options.page)) {
    std::string pageNames;
    for (const std::string& page : pages) pageNames += ' ' + page;
    Log::Error("unknown page \"" + options.page + "\", expected one of:" + pageNames);
    App::Quit(1);
  }
}

void Gallery::Update() {
  if (Input::WentDown(Key::Left)) Turn(-1);
  if (Input::WentDown(Key::Right)) Turn(1);
}

bool Gallery::Open(std::string_view name) {
  const auto found =
      std::find_if(pages.begin(), pages.end(), [&](auto& page) { return EqualIgnoringCase(page, name); });
  if (found == pages.end()) return false;
  Show(static_cast<std::size_t>(found - pages.begin()));
  return true;
}

void Gallery::Turn(int by) {
  const int count = static_cast<int>(pages.size());
  // Adding count keeps the left side of % from going negative when stepping back from the first
  // page: with 5 pages, (0 - 1 + 5) % 5 = 4, the last one.
  Show(static_cast<std::size_t>((static_cast<int>(current) + by + count) % count));
}

void Gallery::Show(std::size_t page) {
  current = page;
  title->Set(pages[page]);
  if (pageObject) Destroy(pageObject.Get());
  Random::Visuals().Seed(1);  // a page looks the same each time
  Random::Gameplay().Seed(1);
  // Each page starts in English, whatever language was set while the previous one was shown.
  Terms::SetLanguage("English", "en", /*remember=*/false);
  // PageNames cut the folder off the path, so it is put back for loading.
  pageObject =
      &Instantiate(Load<ObjectTree>(std::string(pagesFolder) + pages[page])->Root(), {.parent = &Object()});
  frame->SetActive(pageObject->Tag() != "WholeScreen");  // the title, and the buttons that turn the pages
}

/// The options --all and --shots: shows each page for a moment, saves a picture of each if wanted, and quits.
Routine Gallery::ShowAll() {
  if (!Options::Current().shotsFolder.empty())
    std::filesystem::create_directories(Options::Current().shotsFolder);
  for (std::size_t i = 0; i < pages.size(); ++i) {
    Show(i);
    co_await Seconds(secondsPerPage);
    // The screen is read only once the frame has ended, so that the picture holds the whole page.
    co_await EndOfFrame();
    const std::string& shotsFolder = Options::Current().shotsFolder;
    if (shotsFolder.empty()) continue;
    if (!Files::Write(shotsFolder + '/' + pages[i] + ".png", Graphics::ReadScreen().ToPng())) {
      Log::Error("can't write to " + shotsFolder);
      App::Quit(1);
      co_return;
    }
  }
  App::Quit();
}

}  // namespace Gallery
