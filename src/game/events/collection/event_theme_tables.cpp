// All sprites, colours and text materials of a collection event's screens, with their defaults. An image
// without any sprite is hidden.
#include "game/events/collection/collection_event_theme_config.h"

namespace com::kvib::qiv::data {

namespace ThemeTables {
namespace {

using Engine::Colour;
using Row = EventThemePart::Row;
using Defaults = EventThemeDefaults;

// Gives all the blank-separated `names` the same default sprite. Without a second argument the
// path stays empty, but the row still matters: it makes its names known. Content may then set
// PanelBorder, for example, without AddDefaults throwing, and a lookup of it logs no error.
constexpr Row Sprites(std::string_view names, std::string_view sprite = {}) {
  return {.kind = Row::Kind::Sprite, .names = names, .sprite = sprite};
}
// The pointer to a member says which field to read, not its value, so one constant table serves
// all themes: `&Defaults::edge` yields the edge colour of whichever EventThemeDefaults is passed
// to AddDefaults. Calls with names alone also land here, since the other overload needs two
// arguments. A default argument there too would make those calls ambiguous.
constexpr Row Colours(std::string_view names, Colour Defaults::*themeColour = nullptr) {
  return {.kind = Row::Kind::Colour, .names = names, .themeColour = themeColour};
}
// For a colour that is the same in all themes. `themeColour` stays null here, which keeps the rule
// that a Row sets at most one of its two colour fields.
constexpr Row Colours(std::string_view names, Colour colour) {
  return {.kind = Row::Kind::Colour, .names = names, .colour = colour};
}
// These must be constexpr because the constexpr rows below copy them. In the tables, gold is used
// only under names for hard levels.
constexpr Colour cream = Colour::Hex(0xfff8ea), gold = Colour::Hex(0xffe27a), white = Colour::Hex(0xffffff);

// Each row has the names of some sprites or colours of the screen, and their default. The default is a sprite
// in the theme's folder, a colour that differs from theme to theme, or a fixed colour. Rows without a default
// keep the sprite or colour of the screen's layout.

constexpr Row ftue[] = {
    Sprites("CloseButton", "ui/close"),
    Sprites("PanelBase", "panel"),
    Sprites("PanelPattern", "pattern"),
    Sprites("HeadlineBanner", "ribbon"),
    Sprites("FtueImage", "scene"),
    Sprites("FtueCollectableLeft FtueCollectableRight", "find"),
    Sprites("TopPanelEdgeBottom", "trim"),
    Sprites("CloseButtonBackground PanelBorder TopPanelEdgeTop HeadlineCover PlayButton"),
    Colours("HeadlineTextColor FtueTextColor", cream),
    Colours("HeadlineTextMaterial", &Defaults::edge),
    Colours("FtueTextMaterial TopPanelColor", &Defaults::deep),
    Colours("ContentTextColor", &Defaults::ink),
    Colours("ContentTextBackgroundColor", &Defaults::soft),
    Colours("ContentTextMaterial PlayButtonTextColor PlayButtonTextMaterial"),
};

// With the example content from EventThemePart, ForegroundImage is events/donut/tray instead of
// the theme's "vessel", and TimerBoxColor is #5a2a1c instead of the theme's `deep`. The other
// names still get the defaults below. TimerTextMaterial has none, so the timer's text keeps the
// outline of the layout unless content sets one.
constexpr Row welcome[] = {
    Sprites("CloseButton", "ui/close"),
    Sprites("PanelBase", "panel"),
    Sprites("PanelPattern", "pattern"),
    Sprites("HeadlineBanner", "ribbon"),
    Sprites("BackgroundImage", "scene"),
    Sprites("ForegroundImage", "vessel"),
    Sprites("EmbeddedPanelEdgeBottom", "trim"),
    Sprites("CloseButtonBackground PanelBorder EmbeddedPanelEdgeTop HeadlineCover OkButtonImage"),
    Colours("HeadlineTextColor TimerTextColor", cream),
    Colours("HeadlineTextMaterial", &Defaults::edge),
    Colours("PetVisualsGlowColor PetVisualsGlowBeamsColor", &Defaults::glow),
    Colours("TimerBoxColor", &Defaults::deep),
    Colours("ContentTextColor", &Defaults::ink),
    Colours("TimerTextMaterial ContentTextMaterial OkButtonTextColor OkButtonTextMaterial"),
};

// A name has a meaning only within its own table. TopPanelColor is `soft` here but `deep` in the
// ftue table, so a default can't be carried over from another screen just because the names match.
// The arrow has a full path and is thus the same picture in all themes, while the two elements
// beside it come from the theme's folder.
constexpr Row information[] = {
    Sprites("CloseButton", "ui/close"),
    Sprites("PanelBase", "panel"),
    Sprites("PanelPattern", "pattern"),
    Sprites("HeadlineBanner", "ribbon"),
    Sprites("InformationElementA", "find"),
    Sprites("InformationElementB", "vessel"),
    Sprites("InformationArrow", "events/collection/arrow"),
    Sprites("TopPanelEdgeBottom", "trim"),
    Sprites("CloseButtonBackground PanelBorder TopPanelEdgeTop HeadlineCover OkButton"),
    Colours("HeadlineTextColor PlusSignColor", cream),
    Colours("HeadlineTextMaterial", &Defaults::edge),
    Colours("PlusSignMaterial", &Defaults::deep),
    Colours("TopPanelColor", &Defaults::soft),
    Colours("InformationTextColor", &Defaults::ink),
    Colours("InformationTextMaterial OkButtonTextColor OkButtonTextMaterial"),
};

// The names must match those in this screen's layout and content letter by letter. The trim is
// called EmbeddedEdgeBottom here but EmbeddedPanelEdgeBottom in the welcome table, and content
// that uses the other spelling makes AddDefaults throw.
constexpr Row contributors[] = {
    Sprites("CloseButton", "ui/close"),
    Sprites("PanelBase", "panel"),
    Sprites("PanelPattern", "pattern"),
    Sprites("HeadlineBanner", "ribbon"),
    Sprites("CollectableHazardImage", "find"),
    Sprites("EmbeddedEdgeBottom", "trim"),
    Sprites("CloseButtonBackground PanelBorder EmbeddedEdgeTop HeadlineCover"),
    Colours("HeadlineTextColor", cream),
    Colours("HeadlineTextMaterial", &Defaults::edge),
    Colours("EmbeddedBackground", &Defaults::soft),
    Colours("SeparatorLineColor", &Defaults::frame),
    Colours("RankTextColor AmountTextColor", &Defaults::ink),
    Colours("RankTextMaterial AmountTextMaterial"),
};

// A shadow has the same sprite as the thing that casts it and differs only in colour: the top rank
// section is `soft` and its shadow `frame`, both on the plate. If you replace one of the two
// sprites, replace the other as well. The progress bar is built from three sprites, with `deep`
// for the groove, `accent` for the fill and `frame` for the outline.
constexpr Row mainScreen[] = {
    Sprites("BackgroundSprite", "panel"),
    Sprites("HeaderSprite", "ribbon"),
    Sprites("HeaderBannerSprite", "scene"),
    Sprites("SeparatorGradientSprite", "trim"),
    Sprites("ProgressBarCounterBackgroundSprite", "find"),
    Sprites("CloseButtonSprite", "ui/close"),
    Sprites("InfoButtonSprite", "events/collection/info"),
    Sprites("TopRankSectionBackground TopRankSectionBackgroundShadow", "events/collection/plate"),
    Sprites("RewardBackgroundSprite RewardBackgroundShadowSprite", "events/collection/disc"),
    Sprites("ProgressBarFillSprite", "events/collection/bar#fill"),
    Sprites("ProgressBarBackgroundSprite", "events/collection/bar#groove"),
    Sprites("ProgressBarOutlineSprite", "events/collection/bar#outline"),
    Colours("HeaderTextFontColor HeaderBannerTextFontColor RewardBackgroundColor", cream),
    Colours("SeparatorGradientColor RankingButtonColor", white),
    Colours("HeaderTextFontMaterial", &Defaults::edge),
    Colours("HeaderBannerTextFontMaterial ProgressBarBackgroundColor EventItemBackgroundHoleFillerColor",
            &Defaults::deep),
    Colours("TopRankSectionBackgroundColor RewardMainBackgroundColor", &Defaults::soft),
    Colours("TopRankSectionBackgroundShadowColor ProgressBarOutlineColor RewardBackgroundShadowColor",
            &Defaults::frame),
    Colours("TopRankSectionFontColor RewardMainBackgroundTextColor", &Defaults::ink),
    Colours("ProgressBarFillColor GlowingTailCircularColor", &Defaults::accent),
    Colours("GlowingTailHeadColor RewardGlowColor RewardBeamsColor", &Defaults::glow),
    Colours("RewardMainBackgroundTextMaterial RewardMainBackgroundText2Material"),
};

// Each name here has a default, so this screen takes nothing from its layout unless content sets
// the sprite to nothing or leaves it out of the theme.
constexpr Row diamondShop[] = {
    Sprites("CollectibleItem", "find"),
    Colours("CollectibleItemAmountTextColor", cream),
    Colours("CollectibleItemAmountTextMaterial", &Defaults::deep),
};

// This table has no close button or trim. Content that sets CloseButton for this part makes
// AddDefaults throw, although most other screens accept that name.
constexpr Row reward[] = {
    Sprites("RewardBackground", "panel"),
    Sprites("RewardHeaderBackground", "ribbon"),
    Sprites("BackgroundTemplate", "scene"),
    Colours("RewardHeadlineTextColor", cream),
    Colours("RewardHeadlineTextMaterial", &Defaults::edge),
    Colours("RewardTextColor", &Defaults::ink),
    Colours("RewardTextMaterial"),
};

// A hard level has a dark background and light text.
constexpr Row pregame[] = {
    Sprites("CloseButton", "ui/close"),
    Sprites("BackgroundSprite", "panel"),
    Sprites("BackgroundHardLevelSprite", "events/collection/dark-paper"),
    Sprites("HeaderBackground", "ribbon"),
    Sprites("BackgroundTemplate", "scene"),
    Sprites("EmbeddedPanelEdgeBottom", "trim"),
    Sprites("EmbeddedPanelEdgeTop AdsCounterBackgroundImage"),
    Colours("BackgroundColor HeaderbarButtonsBackgroundColor EmbeddedPanelEdgeTopColor "
            "EmbeddedPanelEdgeBottomColor EmbeddedPanelEdgeTopColorHard EmbeddedPanelEdgeBottomColorHard",
            white),
    Colours("HeaderLevelTextColor HeaderLevelObjectiveTextColor HardHeaderLevelObjectiveTextColor "
            "HardBoosterTextColor AdsCounterTextColor",
            cream),
    Colours("HardHeaderLevelTextColor HardBoosterTitleTextColor", gold),
    Colours("HeaderLevelTextMaterial HardHeaderLevelTextMaterial", &Defaults::edge),
    Colours("BackgroundHardLevelColor EmbeddedPanelColor HeaderLevelObjectiveTextMaterial "
            "HardHeaderLevelObjectiveTextMaterial AdsCounterTextMaterial AdsCounterBackgroundColor",
            &Defaults::deep),
    Colours("EmbeddedPanelColorHard", gold),
    Colours("BoosterTitleTextColor", &Defaults::quiet),
    Colours("BoosterTextColor", &Defaults::ink),
    Colours(
        "BoosterTitleTextMaterial HardBoosterTitleTextMaterial BoosterTextMaterial HardBoosterTextMaterial"),
};

// A long list of names is split into adjacent literals, which the compiler joins without a
// separator. The blank before the closing quote is therefore needed: without it,
// EmbeddedPanelEdgeBottomColor and EmbeddedPanelEdgeTopColorHard would become one unknown name.
// Names for hard levels have rows of their own where the look differs, such as ScoreTextColor in
// `ink` and HardScoreTextColor in gold.
constexpr Row postgame[] = {
    Sprites("PanelBackground", "panel"),
    Sprites("PanelBackgroundHardLevel", "events/collection/dark-paper"),
    Sprites("HeaderBackground", "ribbon"),
    Sprites("BackgroundTemplate", "scene"),
    Sprites("CollectionEventRewardIcon", "find"),
    Sprites("EmbeddedPanelEdgeBottom", "trim"),
    Sprites("EmbeddedPanelEdgeTop"),
    Colours("PanelBackgroundColor EmbeddedPanelEdgeTopColor EmbeddedPanelEdgeBottomColor "
            "EmbeddedPanelEdgeTopColorHard EmbeddedPanelEdgeBottomColorHard",
            white),
    Colours("HeadingTextColor HardRewardCaptionTextColor", cream),
    Colours("HardScoreTextColor EmbeddedPanelColorHard", gold),
    Colours("HeadingTextMaterial", &Defaults::edge),
    Colours("PanelBackgroundHardLevelColor EmbeddedPanelColor", &Defaults::deep),
    Colours("ScoreTextColor RewardAmountTextColor", &Defaults::ink),
    Colours("RewardCaptionTextColor", &Defaults::quiet),
    Colours("RewardAmountBackgroundColor", &Defaults::soft),
    Colours("ScoreTextColorMaterial HardScoreTextColorMaterial RewardCaptionTextMaterial "
            "HardRewardCaptionTextMaterial RewardAmountTextMaterial"),
};

}  // namespace
}  // namespace ThemeTables

// Pairs each screen's part with its table. The compiler can't notice a wrong pair, since all
// tables have the same type; it shows only when names turn out to be unknown. `defaults` must have
// its final values before this runs. If one call throws, the screens after it get no defaults.
void CollectionEventThemeConfig::AddDefaultsToScreens() {
  // The part keeps a span of rows, not copies, so the tables must live as long as the themes do.
  // Being constants at namespace scope, they do.
  ftueScreen.AddDefaults(ThemeTables::ftue, defaults);
  welcomeScreen.AddDefaults(ThemeTables::welcome, defaults);
  informationScreen.AddDefaults(ThemeTables::information, defaults);
  // Some tables are named like the members they belong to. Without `ThemeTables::`, the name would
  // mean the member itself.
  contributors.AddDefaults(ThemeTables::contributors, defaults);
  mainScreen.AddDefaults(ThemeTables::mainScreen, defaults);
  diamondShopScreen.AddDefaults(ThemeTables::diamondShop, defaults);
  reward.AddDefaults(ThemeTables::reward, defaults);
  pregame.AddDefaults(ThemeTables::pregame, defaults);
  postgame.AddDefaults(ThemeTables::postgame, defaults);
}

}  // namespace com::kvib::qiv::data
