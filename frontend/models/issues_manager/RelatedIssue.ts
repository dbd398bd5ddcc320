/*
 * Finds which known issues concern a network request or a cookie, and opens one of them. The
 * queries about an object go through `relatedIssues`, which filters whatever the `IssuesManager`
 * instance holds at the time of the call. Nothing is cached here, so an answer can change as
 * issues arrive.
 */
import {reveal as revealObject} from '#core/common/registration/Revealer.ts';
import {Cookie} from '#core/sdk/network/Cookie.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {getSubCategory} from './CookieIssueSubCategory.ts';
import type {Issue, IssueCategory} from './Issue.ts';
import {IssuesManager} from './IssuesManager.ts';

/** The objects that can have issues. */
export type IssuesAssociatable = NetworkRequest | Cookie;

export function issuesAssociatedWith(issues: Iterable<Issue>, object: IssuesAssociatable): Issue[] {
  if (object instanceof NetworkRequest) {
    return [...issues].filter(issue => issue.isAssociatedWithRequestId(object.requestId()));
  }
  if (object instanceof Cookie) {
    // All three fields must be equal for at least one cookie of the issue. Cookies of the same
    // name under another path or domain don't count.
    return [...issues].filter(issue =>
      [...issue.cookies()].some(
        ({domain, name, path}) => domain === object.domain() && name === object.name() && path === object.path(),
      ),
    );
  }
  throw new Error(`issues can not be associated with ${JSON.stringify(object)}`);
}

function relatedIssues(object: IssuesAssociatable): Issue[] {
  return issuesAssociatedWith(IssuesManager.instance().issues(), object);
}

function isPhaseout(issue: Issue): boolean {
  return getSubCategory(issue.code()) === 'ThirdPartyPhaseoutCookie';
}

export function hasIssues(object: IssuesAssociatable): boolean {
  return relatedIssues(object).length > 0;
}

export function hasIssueOfCategory(object: IssuesAssociatable, category: IssueCategory): boolean {
  return relatedIssues(object).some(issue => issue.getCategory() === category);
}

export function hasThirdPartyPhaseoutCookieIssue(object: IssuesAssociatable): boolean {
  return relatedIssues(object).some(isPhaseout);
}

/**
 * Needs no cookie object, so name and path play no part. The domain is compared exactly:
 * `.example.com` doesn't match `example.com`.
 */
export function hasThirdPartyPhaseoutCookieIssueForDomain(domain: string): boolean {
  return [...IssuesManager.instance().issues()].some(
    issue => isPhaseout(issue) && [...issue.cookies()].some(cookie => cookie.domain === domain),
  );
}

/** Reveals the issue with that id, or the first issue of the object. */
export async function reveal(issueIdOrObject: string | IssuesAssociatable, category?: IssueCategory): Promise<void> {
  const known =
    typeof issueIdOrObject === 'string' ? IssuesManager.instance().getIssueById(issueIdOrObject) : undefined;
  // An issue found by its id wins, and `category` is then ignored. Without a category, the first
  // related issue is taken.
  const issue =
    known ??
    relatedIssues(issueIdOrObject as IssuesAssociatable).find(one => !category || one.getCategory() === category);
  if (issue) {
    await revealObject(issue);
  }
}
