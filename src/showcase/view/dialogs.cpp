/*
 * Registers one stop for each look of the message box, named "box-" and the given name, so "price"
 * becomes "box-price". Each stop keeps its own options and passes them to show, which first
 * removes the box that an earlier stop left.
 */
#include "showcase/view/dialogs.h"

#include "scene/plain_text.h"
#include "ui/message_box.h"

namespace vq
{

namespace
{

// Thai puts no spaces between words, so this text has none at which a line could break.
constexpr const char* thai = "คุณต้องการออกจากกิลด์และสละสิทธิ์ในคลังสมบัติทั้งหมดหรือไม่";
constexpr const char* german = "Möchtet Ihr die Verteidigungsaufstellung der Burgmauern wirklich auflösen? Sämtliche "
                               "Mannschaftstransportwagen kehren dann unverrichteter Dinge zurück.";

void show(Game& game, const MsgBoxOptions& options)
{
    // One variable for all stops, kept from call to call, so that a new box replaces the last one
    // whichever stop made it.
    static Weak<QEMsgBox> before;
    if (before)
        before->removeNow();
    before = createMsgBox(game, options);
}

}

void registerDialogShowcase(Features& features)
{
    // The stop owns the options and hands them on as const, so it can run again with the same
    // ones.
    auto box = [&](const char* name, MsgBoxOptions options) {
        features.stop(fmt::format("box-{}", name), [options = std::move(options)](Game& game) { show(game, options); });
    };
    box("confirm", {.text = "The harvest has been brought in."});
    box("query", {.text = german, .type = MsgBoxType::eQuery});
    box("thai", {.text = thai, .moreText = "(มีคำเตือน)", .type = MsgBoxType::eQuery, .promptKey = "showcase"});
    box("price",
        {.text = "Let the builders work through the night? <color=orange>The Great Hall</color> is finished at once.",
         .needItem = ItemCount{"D", 120},
         .promptKey = "showcase",
         .ticked = true});
    box("agree",
        {.text = "You leave the guild, with all that you have given to it.", .mustAgree = "I know what I am doing"});
    box("update", {.text = "A new chapter is ready for you.", .type = MsgBoxType::eUpdateNormal});
    // Only the name goes through plainText. It puts right-to-left script at the head of a
    // left-to-right sentence.
    box("vip", {.text = plainText("ملكة الصحراء") + " asks you to join her in the golden hall.",
                .type = MsgBoxType::eLvUpVip});
}

}
