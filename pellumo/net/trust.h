#pragma once

#include "pellumo/api/pelu_view_user_interface.h"

#include <string>

// What the person lets a document do outside itself. He is asked once for each document and origin,
// and once more for data that brings scripts; an address that is not of the web is its own origin.

namespace pellumo::net {

struct Wish {
    enum Kind { reach, takeData, takeScripts, readFile };

    PDDoc document; // without one, the answer is not remembered
    Kind kind;
    std::string address; // a relative one starts where the document's submissions do
    std::string remark = {}; // goes with the question
};

bool askFor(const Wish& wish);
bool isGranted(const Wish& wish); // asks nobody
void countReachedAnew(); // the person does the next thing

// Entries of PeluViewUserInterface
bool openURLWithParams(PDDoc document, std::int32_t kind, HostCab parameters);
bool transferURL(PDDoc document, std::int32_t kind, HostCab parameters, URLAccessHolder* holder);

// While one exists, questions about data wait in the document's window, as under a bar that the
// person has not looked at yet.
class PostponedQuestions {
public:
    PostponedQuestions();
    ~PostponedQuestions();
    PostponedQuestions(const PostponedQuestions&) = delete;

    void askNow(); // those that have waited
};

// While one that is on exists, something has been sent, and the questions are only about where its
// answer waits: whoever blocks that has not stopped the document from what it does.
class QuestionsAboutAnswer {
public:
    explicit QuestionsAboutAnswer(bool isOn);
    ~QuestionsAboutAnswer();
    QuestionsAboutAnswer(const QuestionsAboutAnswer&) = delete;

private:
    const bool before_;
};

void forgetTrustOfClosedDocuments(); // from now on

}
